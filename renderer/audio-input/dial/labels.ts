/*
 * Turns dial items, actions and triggers into text through the translator that the caller passes
 * in, and keeps no state of its own.
 */
import type { MessageKey, Translator } from "@quavrelle/i18n";
import type { AudioCommandAction, AudioCommandTrigger, DialItem } from "../../contracts/index.ts";

/**
 * The Record type demands a key for each action, so a new action doesn't compile until it has one
 * here.
 */
const ACTION_KEYS: Readonly<Record<AudioCommandAction, MessageKey>> = {
  undo: "key.undo",
  redo: "key.redo",
  rest: "panel.audioCommand.rest",
  durationMenu: "panel.audioCommand.durationMenu",
  dot: "key.dot",
  prevBeat: "key.nav.prevBeat",
  nextBeat: "key.nav.nextBeat",
  prevBar: "key.nav.prevBar",
  nextBar: "key.nav.nextBar",
  deleteNote: "key.deleteNote",
};

export const audioCommandLabel = ({ t }: Translator, action: AudioCommandAction): string =>
  t(ACTION_KEYS[action]);

/**
 * A note value becomes part of its message key: "quarter" is looked up as
 * "music.duration.quarter", so each value needs such a message.
 */
export const dialItemLabel = (translator: Translator, item: DialItem): string =>
  item.kind === "action"
    ? audioCommandLabel(translator, item.action)
    : translator.t(`music.duration.${item.duration}`);

/** What has just been done, where nothing else says that it was a note value. */
export const executedCommandLabel = (translator: Translator, item: DialItem): string => {
  const name = dialItemLabel(translator, item);
  return item.kind === "action" ? name : translator.t("panel.audioDial.durationChosen", { name });
};

export const audioCommandTriggerLabel = ({ t }: Translator, { string, fret }: AudioCommandTrigger): string =>
  t("panel.audioDial.trigger", { string, fret });
