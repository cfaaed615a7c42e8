/* The records that a song is made of, with all that their fields may say. */

export * from "./records/bar.ts";
export * from "./records/beat.ts";
export * from "./records/master-bar.ts";
export * from "./records/note.ts";
export * from "./records/song.ts";
export * from "./records/track.ts";

/* What is known of them, and done with them. */

export type { BeatAddress, CursorPosition, Selection, VoiceAddress } from "./addresses.ts";
export { barredStrings, findDiagram, isSameChordName, showsDiagram, trackChords } from "./chords.ts";
export { barsLedOtherwise, dynamicsAt, dynamicsOfNewNote, leadingVoice } from "./dynamics.ts";
export {
  type BeatSplice,
  type CommandResult,
  type Deed,
  type EditCommand,
  type EditedBar,
  type EditState,
  editedBars,
  inverseOf,
  isSameVoice,
  placeAfter,
  type SongChange,
  selectionAfter,
  trackAfter,
} from "./edit/change.ts";
export {
  createEmptyMasterBar,
  createEmptySong,
  createFollowingBar,
  createFollowingMasterBar,
  createPresetSong,
  createPresetTracks,
  createRestBar,
  createRestBeat,
  isTrackPresetId,
  STANDARD_GUITAR_TUNING,
  TRACK_PRESETS,
  type TrackPresetId,
} from "./edit/create.ts";
export {
  graceDurationFor,
  graceIndexOf,
  graceStepCount,
  graceStepNotes,
  graceStepsOf,
  mapGraceStepNotes,
  withGraceStepNotes,
  withGraceStepPrepended,
  withoutGraceStep,
} from "./edit/grace-steps.ts";
export {
  hasSystemBreak,
  mapAllSystemBreaks,
  normalizeSystemBreaks,
  type SystemBreakScope,
  shiftSystemBreaksForDelete,
  shiftSystemBreaksForInsert,
  systemBreakScope,
  systemBreaksOf,
} from "./edit/system-breaks.ts";
export {
  invalidateBeamDirection,
  mapBeats,
  mapList,
  mapRecords,
  updateBar,
  updateBeat,
  updateMasterBar,
  updateNote,
  updateTrack,
  updateVoice,
  withTrueNotes,
  withTruePitch,
} from "./edit/update.ts";
export {
  DEFAULT_DOCUMENT_VIEW,
  type DocumentView,
  deserializeSong,
  InvalidSongError,
  type ScoreViewMode,
  serializeSong,
  songBytesInSteps,
} from "./file/native-file.ts";
export {
  buildPads,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  DEFAULT_PRIMARY_DRUM_MIDIS,
  DRUM_FAMILIES,
  type DrumPad,
  type DrumPadGroup,
  defaultArticulationIndexForId,
  drumChoices,
  drumLabel,
  resolveDrumLabel,
  sanitizePrimaryDrumMidis,
} from "./kit.ts";
export {
  harmonicPosition,
  keyAccidentalCount,
  keyOf,
  keyTonicName,
  midiNoteName,
  midiToneName,
  noteIdentityKey,
  overtoneOf,
  pitchClass,
  pitchOfKey,
  realValue,
  stringOf,
  stringTuningOf,
  TONE_NAMES,
  tuningNoteNames,
} from "./pitch.ts";
export {
  beatsInRange,
  clampPosition,
  clampSelection,
  collapseTo,
  editableHitString,
  endOfSelection,
  getBeat,
  getGrace,
  hasSameBeats,
  initialSelection,
  isBefore,
  isCollapsed,
  lacksBeat,
  nextBeat,
  normalizeRange,
  notesOfBar,
  onPlayedString,
  prevBeat,
  sameAddress,
  selectionContainsPosition,
  toMainBeat,
  toShownBeat,
  voiceAt,
  withWholeRests,
} from "./places.ts";
export { checkInSteps, type Repair, repairAndValidate, repairSong } from "./repair.ts";
export {
  type InstrumentKind,
  instrumentKindOf,
  isSoundId,
  isStringInstrument,
  SOUND_INSTRUMENT_KINDS,
  soundOf,
} from "./sounds.ts";
export { keySignatureOffset, neighbourInKey, resolveSpelling, type Spelling } from "./spelling.ts";
export {
  automaticStem,
  type StepRange,
  staffSteps,
  usualClef,
  type WrittenTrack,
  writtenPitch,
} from "./staff.ts";
export {
  type EarlierNote,
  heldGraceNote,
  lastGraceNote,
  noteBefore,
  type PlaceInTrack,
  type PlayedTrack,
  soundBefore,
  tieSource,
  withTrueTies,
} from "./ties.ts";
export {
  type BarFillEntry,
  type BarFillMeter,
  barCapacities,
  barFillDelta,
  barFillMeter,
  barLengthTicks,
  contentTicks,
  fillStatus,
  formatBarFillMeter,
  isBarRest,
  isExemptBar,
  isPickup,
  isShownAsRest,
  isSilent,
  isSilentBar,
  isWholeRest,
  lackingTicks,
  pickupTicks,
  scanBarFill,
} from "./time/bar-fill.ts";
export {
  barCapacityTicks,
  beatDurationTicks,
  beatStartingAt,
  beatStarts,
  type Dots,
  durationTicks,
  exactDurationsForTicks,
  restsToFillBar,
  singleDuration,
  voiceBeatOffsetTicks,
  voiceTotalTicks,
  type WrittenLength,
} from "./time/durations.ts";
export { jumpsOf, leadingBars, playingOrder } from "./time/playing-order.ts";
export {
  DEFAULT_KEY_SIGNATURE,
  DEFAULT_TIME_SIGNATURE,
  MOST_ACCIDENTALS,
  resolveKeySignatures,
  resolveTimeSignatures,
  resolveTrackKeys,
  staffKeyAt,
  timeSignatureAt,
  transposeKey,
} from "./time/signatures.ts";
export {
  NOTE_VALUES,
  type NoteValue,
  TICK_TOLERANCE,
  TICKS_PER_QUARTER,
  TICKS_PER_WHOLE,
} from "./time/ticks.ts";
export { groupVoiceTuplets, type TupletMembership, tupletAt } from "./time/tuplets.ts";
export {
  derivedShortName,
  groupHeadIndex,
  groupMemberIndexes,
  isBassTrack,
  isPlayableString,
  isStringsTrack,
  isTrackColor,
  repeatedBarIndex,
  showsStrings,
  simileMarkAt,
  simileSourceBarIndex,
  staffGroups,
  trackColorOf,
  trackKind,
  updateTrackGroup,
  withTracks,
} from "./tracks.ts";
export { withKnownFields } from "./validate/fields.ts";
export {
  formatIssueForLog,
  type IssueLocation,
  type IssueParams,
  type ValidationIssue,
  validationErrors,
} from "./validate/issues.ts";
export { CURVE_END, isBendCurve, isWhammyCurve, WHAMMY_RANGE } from "./validate/notes.ts";
export { validateSong } from "./validate/song.ts";
export { isPedalboardModel, isPedalSlotModel } from "./validate/tracks.ts";
export {
  byWord,
  COUNT_LIMIT,
  clamp,
  clampIndex,
  compact,
  copyOf,
  insertAt,
  isCount,
  isIntegerInRange,
  isNumberInRange,
  isRecord,
  isSameList,
  isSameValue,
  leadingCount,
  MAX_TEXT_LENGTH,
  remember,
  rememberPair,
  removeAt,
  replaceAt,
  setOrDelete,
  withField,
} from "./values.ts";
export { type ConversionWarning, type WarningCategory, WarningCollector } from "./warnings.ts";
