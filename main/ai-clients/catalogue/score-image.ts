/*
 * Turns the open song into a PNG in two steps: the window supplies the song as JSON text with the
 * drawing options, then renderImage draws them. renderScoreImageFor does both and returns an
 * outcome, which the tool below makes into a tool result and the image resource into contents or
 * an error. The window settles what is drawn, so the arguments pass through here unread.
 */
import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { ScoreImageRender, ScoreImageRequest, ScoreImageScope } from "@quavrelle/bridge";
import { z } from "zod";
import type { ScoreImage } from "../../print/score-image.ts";
import { errorCodeOf } from "../errors.ts";
import { barRange, trackIndex } from "./fields.ts";
import { type CallWindow, messageOf, refusal } from "./window-tools.ts";

/** Draws the song, given as JSON text. */
export type RenderImage = (modelJson: string, options: ScoreImageRender) => Promise<ScoreImage>;

export interface ScoreImageParts {
  call: CallWindow;
  renderImage: RenderImage;
}

/**
 * The ok field tells which other fields exist, so callers have to test it before they read image
 * or message.
 */
type ScoreImageOutcome =
  | { ok: true; image: ScoreImage; summary: string; scope: ScoreImageScope }
  | { ok: false; code: string; message: string };

/**
 * Shared by the tool and the image resource, so both state the same limits.
 */
export const scoreImageDescription =
  "Returns a PNG of the current song drawn as real notation (standard staff plus tablature). Use it to check how " +
  "your edits look on the page. Every argument is optional; the default is the first 32 bars of all tracks. One " +
  "image covers at most 32 bars. Rendering fails when the image would be too tall: then narrow the bar range, or " +
  "pick one track with trackIndex.";

/** Asks the window what to draw, and draws it. Never rejects. */
export const renderScoreImageFor = async (
  { call, renderImage }: ScoreImageParts,
  args: Record<string, unknown>,
  signal: AbortSignal,
): Promise<ScoreImageOutcome> => {
  // The const assertion keeps ok as the literal false, which the union needs to tell the two cases
  // apart.
  const failed = (code: string, message: string) => ({ ok: false, code, message }) as const;
  try {
    // On success text is the song's JSON and data holds render and scope; on an error text is the
    // message for the client.
    const { text, data, isError } = await call("readScoreImageRequest", args, { signal });
    if (isError || !data) return failed("invalid-args", text);
    // The type is merely asserted, hence Partial and the check of both fields before use.
    const { render, scope } = data as Partial<ScoreImageRequest>;
    if (!render || !scope) return failed("internal", "Could not obtain the render request.");
    // A drawing error is caught apart from a failed call: it gets the code "internal", while the
    // outer catch takes the code from the error, such as "timeout".
    try {
      const image = await renderImage(text, render);
      // A caption "Song" and an image of 1400 by 300 give "Song(1400×300px)"; without a caption
      // just the size remains.
      const summary = `${render.caption ?? ""}(${image.width}×${image.height}px)`;
      return { ok: true, image, summary, scope };
    } catch (error) {
      return failed("internal", messageOf(error, "Could not render the score image."));
    }
  } catch (error) {
    return failed(errorCodeOf(error), messageOf(error));
  }
};

export const registerScoreImageTool = (server: McpServer, parts: ScoreImageParts): void => {
  server.registerTool(
    "getScoreImage",
    {
      title: "Get score image",
      description: scoreImageDescription,
      inputSchema: {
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
      },
    },
    async (args, { signal }) => {
      const outcome = await renderScoreImageFor(parts, args, signal);
      // A failure becomes a result that the client's model can read, not a rejected request.
      if (!outcome.ok) {
        const { code, message } = outcome;
        return refusal(message, { rendered: false, error: code, message });
      }
      const { image, summary, scope } = outcome;
      const { base64, width, height, partials } = image;
      // The picture's data goes into content alone; the structured part describes its size and
      // what it covers.
      return {
        content: [
          { type: "text", text: summary },
          { type: "image", data: base64, mimeType: "image/png" },
        ],
        structuredContent: { rendered: true, width, height, partials, scope },
      };
    },
  );
};
