/*
 * Offers the open song at three addresses: as JSON, as ASCII tablature and as a PNG. The query of
 * the requested address becomes a bar range, which goes to the window together with the request's
 * abort signal. Text comes back as the window gives it, while the picture takes the way through
 * renderScoreImageFor. The templates decide just whether an address fits; the parameters are read
 * from the URL itself.
 */
import { type McpServer, ResourceTemplate } from "@modelcontextprotocol/sdk/server/mcp.js";
import { UriTemplate, type Variables } from "@modelcontextprotocol/sdk/shared/uriTemplate.js";
import type { WindowTool } from "@quavrelle/bridge";
import { renderScoreImageFor, type ScoreImageParts, scoreImageDescription } from "./score-image.ts";

/** Matches with any parameters in any order. The library's own asks for all of them, in the template's order. */
class QueryTemplate extends UriTemplate {
  /**
   * A match yields no variables, since the callbacks ignore them and use rangeOf. Null means that
   * the address belongs to another resource.
   */
  override match(uri: string): Variables | null {
    const address = (text: string) => text.split(/[?{]/)[0];
    return address(uri) === address(this.toString()) ? {} : null;
  }
}

/**
 * The SDK wants list to be named even where, as here, the template enumerates nothing.
 */
const templateOf = (address: string) =>
  new ResourceTemplate(new QueryTemplate(`${address}{?trackIndex,fromBar,toBar}`), { list: undefined });

/** A parameter that is missing or no integer counts as absent; of a repeated one the first counts. */
const rangeOf = ({ searchParams }: URL) => {
  // Gives an object with one key or none, so that an absent parameter is left out of the range
  // instead of being set to undefined.
  const numberOf = (name: string) => {
    const text = searchParams.get(name);
    // Number("") is 0, so without the trim check "trackIndex=" would ask for the first track.
    const number = text?.trim() ? Number(text) : Number.NaN;
    // "7" gives 7 and "2.5" gives nothing. Negative integers pass: bounds are not checked here.
    return Number.isInteger(number) ? { [name]: number } : {};
  };
  return { ...numberOf("trackIndex"), ...numberOf("fromBar"), ...numberOf("toBar") };
};

/** The open song as data, as text and as a picture. A read that fails is a protocol error. */
export const registerResources = (server: McpServer, parts: ScoreImageParts): void => {
  const readText = async (tool: WindowTool, uri: URL, mimeType: string, signal: AbortSignal) => {
    const { text } = await parts.call(tool, rangeOf(uri), { signal });
    return { contents: [{ uri: uri.href, mimeType, text }] };
  };

  server.registerResource(
    "current-song",
    "song://current",
    {
      title: "Current song",
      description:
        "The open song as JSON, in the same shape as the model in a .quavrelle file. For reading the whole song at " +
        "once; getBarRange is lighter for a part of it.",
      mimeType: "application/json",
    },
    (uri, { signal }) => readText("readSongDocument", uri, "application/json", signal),
  );

  server.registerResource(
    "current-song-ascii",
    templateOf("song://current/ascii"),
    {
      title: "Current song (ASCII tab)",
      description:
        "A range of bars of one track as ASCII tablature, to get a feel for the layout and the flow of the " +
        "fingering. At most 32 bars per request. Example: song://current/ascii?trackIndex=0&fromBar=0&toBar=7",
      mimeType: "text/plain",
    },
    (uri, _, { signal }) => readText("readSongAscii", uri, "text/plain", signal),
  );

  server.registerResource(
    "current-song-image",
    templateOf("song://current/image"),
    {
      title: "Current song (score image)",
      description: `${scoreImageDescription} Example: song://current/image?trackIndex=0&fromBar=0&toBar=7`,
      mimeType: "image/png",
    },
    async (uri, _, { signal }) => {
      const outcome = await renderScoreImageFor(parts, rangeOf(uri), signal);
      // The outcome reports a failure as a value, so it has to be thrown here to reach the client
      // as an error.
      if (!outcome.ok) throw new Error(outcome.message);
      return { contents: [{ uri: uri.href, mimeType: "image/png", blob: outcome.image.base64 }] };
    },
  );
};
