import type { Protocol } from "devtools-protocol";
import type { Session } from "./cdp.ts";

const levels: Record<string, string> = {
  error: "error",
  assert: "error",
  warning: "warning",
  verbose: "debug",
  debug: "debug",
};

const words = ({ value, unserializableValue, description }: Protocol.Runtime.RemoteObject) =>
  typeof value === "string"
    ? value
    : (unserializableValue ?? description ?? JSON.stringify(value) ?? "undefined");

/** Reports what a page writes to its console, what it throws and nobody catches, and what the browser says of it. */
export const forwardConsole = async (session: Session, report: (level: string, text: string) => void) => {
  session.on("Runtime.consoleAPICalled", ({ type, args }) =>
    report(levels[type] ?? "info", args.map(words).join(" ")),
  );
  session.on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception } }) =>
    report("error", exception ? `${text} ${words(exception)}` : text),
  );
  session.on("Log.entryAdded", ({ entry }) => report(levels[entry.level] ?? "info", entry.text));
  await Promise.all([session.send("Runtime.enable"), session.send("Log.enable")]);
};
