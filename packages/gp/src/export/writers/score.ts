/*
 * Maps the song's titles, credits and layout fields to functions that each set one child of the
 * score element. The text writers come from one factory, which gives null instead of an element
 * when a value holds "]]>", since that sequence would end a CDATA section early.
 */
import type { SongModel } from "@quavrelle/model";
import { DEFAULT_SYSTEMS_LAYOUT } from "../../import/metadata.ts";
import type { XmlElement } from "../../xml/index.ts";
import { withText } from "../score/fields.ts";
import type { FieldWriters } from "./write-fields.ts";

/** Texts stand in CDATA sections here, whatever they hold. */
const text =
  (child: string) =>
  (score: XmlElement, value = ""): XmlElement | null =>
    value.includes("]]>") ? null : withText(score, child, value || null, "forPeople");

/** The song's titles and credits. */
export const SCORE_WRITERS: FieldWriters<SongModel> = {
  title: text("Title"),
  subtitle: text("SubTitle"),
  artist: text("Artist"),
  album: text("Album"),
  words: text("Words"),
  music: text("Music"),
  copyright: text("Copyright"),
  notices: text("Notices"),
  instructions: text("Instructions"),
  tab: text("Tabber"),
  // An absent value is written out as the default.
  defaultSystemsLayout: (score, bars = DEFAULT_SYSTEMS_LAYOUT) =>
    withText(score, "ScoreSystemsDefaultLayout", bars),
  // An absent and an empty list both end up as null; [4, 3] becomes "4 3".
  systemsLayout: (score, layout) => withText(score, "ScoreSystemsLayout", layout?.join(" ") || null),
};
