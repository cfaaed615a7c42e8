/*
 * Adds and moves tracks as edits of scoreStore and returns its answer. A new track is named in the
 * language of the moment.
 */
import type { TrackPresetId } from "@quavrelle/model";
import { addTrack, moveTrack, scoreStore } from "../editing/index.ts";
import { getTranslator } from "../i18n/index.ts";
import { TRACK_PRESET_LABEL_KEYS } from "./track-presets.ts";

export const addPresetTrack = (preset: TrackPresetId): boolean =>
  scoreStore.apply(addTrack(preset, getTranslator().t(TRACK_PRESET_LABEL_KEYS[preset])));

export const moveTrackBy = (trackIndex: number, delta: -1 | 1): boolean =>
  scoreStore.apply(moveTrack(trackIndex, delta));
