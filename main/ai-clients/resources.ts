/*
 * Offers the open song to AI clients for reading and as a drawn score, and a ping that needs no
 * window. Text reads take one call to the window. Pictures take two steps in renderScoreImageFor:
 * the window says what to draw, then renderImage draws it. The image resource and the image tool
 * share that path, but the resource throws on failure while the tool returns an error result.
 * Resources take their range from the query of the URI, the tool from arguments checked by a
 * schema.
 */
import { type McpServer, ResourceTemplate } from "@modelcontextprotocol/sdk/server/mcp.js";
import { UriTemplate, type Variables } from "@modelcontextprotocol/sdk/shared/uriTemplate.js";
import type { ScoreImageRender, ScoreImageRequest, ScoreImageScope, WindowTool } from "@quavrelle/bridge";
import { z } from "zod";
import type { ScoreImage } from "../print/print.ts";
import { errorCodeOf, messageOf } from "./errors.ts";
import { toToolResult } from "./tool-result.ts";
import { barRange, trackIndex } from "./tools.ts";
import { type CallOptions, type CallWindow, callerOf } from "./window-calls.ts";

/** Draws the song, given as JSON text. */
export type RenderImage = (modelJson: string, options: ScoreImageRender) => Promise<ScoreImage>;

interface ScoreImageParts {
  call: CallWindow;
  renderImage: RenderImage;
}

/** The open song as data, as text and as a picture. A read that fails is a protocol error. */
export const registerResources = (server: McpServer, parts: ScoreImageParts): void => {
  // Answers under the URI that the client asked for, query included. A rejected call is not caught
  // here, so it reaches the protocol library as an error.
  const readText = async (tool: WindowTool, uri: URL, mimeType: string, caller: CallOptions) => {
    const { text } = await parts.call(tool, rangeOf(uri), caller);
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
    (uri, made) => readText("readSongDocument", uri, "application/json", callerOf(made)),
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
    (uri, _, made) => readText("readSongAscii", uri, "text/plain", callerOf(made)),
  );

  server.registerResource(
    "current-song-image",
    templateOf("song://current/image"),
    {
      title: "Current song (score image)",
      description: `${scoreImageDescription} Example: song://current/image?trackIndex=0&fromBar=0&toBar=7`,
      mimeType: "image/png",
    },
    async (uri, _, made) => {
      const outcome = await renderScoreImageFor(parts, rangeOf(uri), callerOf(made));
      // renderScoreImageFor reports failure as a value, so it has to be thrown here to become a
      // protocol error.
      if (!outcome.ok) throw new Error(outcome.message);
      return { contents: [{ uri: uri.href, mimeType: "image/png", blob: outcome.image.base64 }] };
    },
  );
};

/**
 * The part in braces tells clients which parameters they may add. The library wants `list` stated
 * even when, as here, the template adds no entries to the resource list.
 */
const templateOf = (address: string) =>
  new ResourceTemplate(new QueryTemplate(`${address}{?trackIndex,fromBar,toBar}`), { list: undefined });

/** Matches with any parameters in any order. The library's own asks for all of them, in the template's order. */
class QueryTemplate extends UriTemplate {
  override match(uri: string): Variables | null {
    const address = (text: string) => text.split(/[?{]/)[0];
    return address(uri) === address(this.toString()) ? {} : null;
  }
}

/** A parameter that is missing or no integer counts as absent; of a repeated one the first counts. */
const rangeOf = ({ searchParams }: URL) => {
  // Blank text is sorted out first, since Number("") is 0 and would pass for the first track or
  // bar. `?trackIndex=&fromBar=4&toBar=7.5` thus gives { fromBar: 4 }. Limits are not checked
  // here: -1 goes through as it is.
  const numberOf = (name: string) => {
    const text = searchParams.get(name);
    const number = text?.trim() ? Number(text) : Number.NaN;
    return Number.isInteger(number) ? { [name]: number } : {};
  };
  return { ...numberOf("trackIndex"), ...numberOf("fromBar"), ...numberOf("toBar") };
};

/**
 * Takes a scale as well, which the image resource can't: rangeOf passes on nothing but the track
 * and the bars.
 */
export const registerScoreImageTool = (server: McpServer, parts: ScoreImageParts): void => {
  server.registerTool(
    "getScoreImage",
    {
      title: "Get score image",
      description: scoreImageDescription,
      inputSchema: z.strictObject({
        trackIndex: trackIndex.optional().describe("Track index (0-based). Omit to draw all tracks together"),
        fromBar: barRange.fromBar.optional(),
        toBar: barRange.toBar.optional(),
        scale: z
          .number()
          .min(0.5)
          .max(2)
          .optional()
          .describe(
            "Scale (default 1 = the same density as printing). Larger values draw bigger notes and fit fewer bars per system",
          ),
      }),
    },
    async (args, made) => {
      const outcome = await renderScoreImageFor(parts, args, callerOf(made));
      if (!outcome.ok) {
        const { code, message } = outcome;
        return toToolResult({ text: message, data: { rendered: false, error: code }, isError: true });
      }
      const { image, summary, scope } = outcome;
      const { base64, width, height, partials } = image;
      const data = { rendered: true, width, height, partials, scope };
      // The picture goes in after the first content item. toSpliced removes nothing here and
      // returns a new array, and the other fields of the result stay as toToolResult made them.
      const { content, ...result } = toToolResult({ text: summary, data });
      const picture = { type: "image", data: base64, mimeType: "image/png" } as const;
      return { ...result, content: content.toSpliced(1, 0, picture) };
    },
  );
};

/**
 * Stands below the functions that use it, which works because they read it when they are called;
 * calling them before this module has loaded would throw.
 */
const scoreImageDescription =
  "Returns a PNG of the current song drawn as real notation (standard staff plus tablature). Use it to check how " +
  "your edits look on the page. Every argument is optional; the default is the first 32 bars of all tracks. One " +
  "image covers at most 32 bars. Rendering fails when the image would be too tall: then narrow the bar range, or " +
  "pick one track with trackIndex.";

type ScoreImageOutcome =
  | { ok: true; image: ScoreImage; summary: string; scope: ScoreImageScope }
  | { ok: false; code: string; message: string };

/** Asks the window what to draw, and draws it. Never rejects. */
const renderScoreImageFor = async (
  { call, renderImage }: ScoreImageParts,
  args: Record<string, unknown>,
  caller: CallOptions,
): Promise<ScoreImageOutcome> => {
  // `as const` keeps `ok` as the literal false, which the outcome type needs to tell its two cases
  // apart.
  const failed = (code: string, message: string) => ({ ok: false, code, message }) as const;
  try {
    const { text, data, isError } = await call("readScoreImageRequest", args, caller);
    // The meaning of `text` depends on the answer: with an error, or without data, it is the
    // message for the client; otherwise it is the song's JSON, which renderImage gets below.
    if (isError || !data) return failed("invalid-args", text);
    const { render, scope } = data as Partial<ScoreImageRequest>;
    if (!render || !scope) return failed("internal", "Could not obtain the render request.");
    // A try of its own keeps drawing errors apart: they are reported as "internal", whatever code
    // they carry. Errors of the window call reach the outer catch and keep theirs, such as
    // "no-window".
    try {
      const image = await renderImage(text, render);
      // The caption is joined on without a space. With none, an image of 1200 by 900 gives
      // "(1200×900px)".
      const summary = `${render.caption ?? ""}(${image.width}×${image.height}px)`;
      return { ok: true, image, summary, scope };
    } catch (error) {
      return failed("internal", messageOf(error, "Could not render the score image."));
    }
  } catch (error) {
    return failed(errorCodeOf(error), messageOf(error));
  }
};

/** Answers also while no document window is open. */
export const registerPing = (server: McpServer, appVersion: string): void => {
  server.registerTool(
    "ping",
    {
      title: "Ping",
      description: "Checks that the server responds. Never touches song data.",
      inputSchema: z.strictObject({
        message: z.string().optional().describe("Any string to echo back, to confirm the round trip"),
      }),
    },
    ({ message }) => {
      // An empty message adds nothing to the text, but the structured result still tells it from a
      // missing one: "" against null.
      const echo = message ? ` echo: ${message}` : "";
      return {
        content: [{ type: "text", text: `Connected to the Quavrelle ${appVersion} MCP server.${echo}` }],
        structuredContent: { ok: true, appVersion, echo: message ?? null },
      };
    },
  );
};
