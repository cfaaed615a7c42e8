import { compact, type SongModel } from "@quavrelle/model";
import { childrenByName, type GpifDocument, parseIntSafe, parseSystemsLayout } from "../gpif/index.ts";
import { unless, unlessEmpty } from "./absent.ts";

/** Bars per system that the song and its tracks leave out. */
export const DEFAULT_SYSTEMS_LAYOUT = 3;

/** What a score or a track says of its bars per system, where it isn't the default. */
export function systemsLayoutOf(
  defaultText: string | null,
  layoutText: string | null,
): Pick<SongModel, "defaultSystemsLayout" | "systemsLayout"> {
  const count = defaultText === null ? DEFAULT_SYSTEMS_LAYOUT : parseIntSafe(defaultText, 4);
  const layout = parseSystemsLayout(layoutText);
  return compact<Pick<SongModel, "defaultSystemsLayout" | "systemsLayout">>({
    defaultSystemsLayout: unless(DEFAULT_SYSTEMS_LAYOUT, count),
    systemsLayout: unlessEmpty(layout),
  });
}

/** The song's texts and its bars per system. */
export function readScoreMetadata({ score }: Pick<GpifDocument, "score">) {
  const children = score && childrenByName(score);
  const text = (name: string): string | undefined => children?.text(name) || undefined;
  const authors = text("WordsAndMusic");
  return {
    title: text("Title") ?? "",
    ...compact<Partial<SongModel>>({
      subtitle: text("SubTitle"),
      artist: text("Artist"),
      album: text("Album"),
      words: text("Words") ?? authors,
      music: text("Music") ?? authors,
      copyright: text("Copyright"),
      notices: text("Notices"),
      instructions: text("Instructions"),
      tab: text("Tabber"),
    }),
    ...systemsLayoutOf(
      children?.text("ScoreSystemsDefaultLayout") ?? null,
      children?.text("ScoreSystemsLayout") ?? null,
    ),
  };
}
