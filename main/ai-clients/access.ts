import { createHash, timingSafeEqual } from "node:crypto";

export const listenAddress = "127.0.0.1";
const hostNames = [listenAddress, "localhost", "[::1]"];

export const mcpUrl = (port: number): string => `http://${listenAddress}:${port}/mcp`;

/** Clients leave out the port that http has anyway. */
const allowedHosts = (port: number) => [
  ...hostNames.map((name) => `${name}:${port}`),
  ...(port === 80 ? hostNames : []),
];

const allowedOrigins = (port: number) =>
  hostNames.flatMap((name) => [`http://${name}:${port}`, `https://${name}:${port}`]);

const normalised = (header: string | undefined) => header?.trim().toLowerCase() ?? "";

/**
 * Whether the request names this computer. A web page can make its own name lead here, but its requests go on
 * naming it.
 */
export const isHostAllowed = (host: string | undefined, port: number): boolean =>
  allowedHosts(port).includes(normalised(host));

/** Only web pages send an origin, and none but this server's own may ask. */
export const isOriginAllowed = (origin: string | undefined, port: number): boolean =>
  normalised(origin) === "" || allowedOrigins(port).includes(normalised(origin));

const bearerTokenOf = (authorization: string | undefined): string | null =>
  /^Bearer ([^ ].*)$/.exec(authorization?.trim() ?? "")?.[1] ?? null;

const sha256 = (text: string) => createHash("sha256").update(text).digest();

/** Takes as long for a token that is nearly right as for any other. */
export const isTokenValid = (authorization: string | undefined, token: string): boolean => {
  const presented = bearerTokenOf(authorization);
  return presented !== null && token !== "" && timingSafeEqual(sha256(presented), sha256(token));
};
