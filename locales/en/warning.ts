import type { Messages } from "../catalogue.ts";

export const warning = {
  "warning.no-initial-tempo": "No initial tempo found; using {bpm} BPM.",
  "warning.keyboard-tuning-dropped":
    "Dropped the placeholder tuning of a piano/keyboard track and imported it as a pitched track.",
  "warning.empty-beat-approximated": "Replaced a beat that had no notes with a rest.",
  "warning.note-shape-unknown": "Dropped a note whose shape does not match the staff type.",
  "warning.articulation-unknown": "Approximated an unknown percussion ID {id}.",
  "warning.grace-run-approximated": "Approximated a run of grace notes to the first one.",
  "warning.dots-clamped": "Rounded dots beyond {max} down to the limit.",
  "warning.overlapping-note-approximated": "Merged notes that overlapped at the same position.",
  "warning.fret-beyond-neck": "Moved notes beyond the neck to its nearest fret.",
  "warning.tremolo-approximated": "Could not read the tremolo picking speed.",
  "warning.duration-too-long": "Rounded note values longer than a whole note down to a whole note.",
  "warning.duration-too-short": "Rounded note values shorter than a 64th note up to a 64th note.",
  "warning.dynamics-approximated":
    "Approximated extended dynamics (pppp, sfz, and so on) to the eight basic levels.",
  "warning.trill-approximated": "Could not read the trill speed.",
  "warning.whammy-points-truncated":
    "The whammy bar curve was written twice; dropped {dropped} duplicated points.",
  "warning.grace-orphan": "Dropped grace notes that had no following beat.",
  "warning.grace-bend-unsupported": "Dropped bend grace notes (not supported).",
  "warning.grace-effects-dropped":
    "Dropped a bend or beat text on a grace note (grace notes keep only the note and its connection).",
  "warning.dead-slap-unsupported": "Replaced a dead slap (muted strike) with a rest.",
  "warning.harmonic-unsupported": "Dropped an unsupported harmonic type.",
  "warning.trill-unsupported": "Dropped an unsupported trill.",
  "warning.no-voices": "Treated a bar that has no voices as empty.",
  "warning.rhythm-ref-unresolved":
    "Could not resolve a note-value reference ({id}); used the default note value.",
  "warning.note-ref-unresolved": "Dropped a note whose reference ({id}) could not be resolved.",
  "warning.beat-ref-unresolved": "Dropped a beat whose reference ({id}) could not be resolved.",
  "warning.voice-ref-unresolved":
    "Replaced a voice whose reference ({id}) could not be resolved with an empty voice.",
  "warning.track-ref-unresolved": "Dropped a track whose reference ({id}) could not be resolved.",
  "warning.bar-ref-unresolved": "Dropped a bar whose reference ({id}) could not be resolved.",
  "warning.bar-voices-missing": "Treated a bar that declares no voices as empty.",
  "warning.no-master-bars": "The file has no bars; created one empty bar.",
  "warning.part-configuration-invalid":
    "Could not read the display views (PartConfiguration); used the defaults.",
  "warning.binary-stylesheet-invalid":
    "Could not read the score style sheet (BinaryStylesheet); used the defaults.",
  "warning.voices-clamped": "Kept only the first {max} voices of a bar.",
  "warning.layout-configuration-invalid":
    "Could not read the track visibility settings (LayoutConfiguration); showing all tracks.",
  "warning.stylesheet-value-unexpected":
    "Ignored a style value of an unexpected type ({key}); used the default.",
  "warning.beaming-unit-unknown":
    "Ignored a custom beaming rule whose unit ({denominator}) does not map to a note value.",
  "warning.sound-automation-unresolved": "Dropped a sound change whose target ({id}) does not exist.",
  "warning.display-scale-invalid": "Ignored an invalid bar width scale ({value}); used the default width.",
  "warning.recording-left-out":
    "The recording in this file is not heard. It stays in the .gp file only, as do the file’s style sheets.",
  "warning.export-metadata-changed": "Some song information is lost when exporting to .gp.",
  "warning.export-masterbar-changed":
    "Some bar attributes (time signature, key signature, repeats, sections, and so on) are lost when exporting to .gp.",
  "warning.export-bar-changed":
    "Some bar attributes (clef, ottava, simile mark, bar numbering, sustain pedal) change when exporting to .gp.",
  "warning.export-track-dropped": "Some tracks are lost when exporting to .gp.",
  "warning.export-track-changed":
    "Track attributes (name, sound, tuning, staff layout, display, layout, and so on) change when exporting to .gp.",
  "warning.export-note-changed":
    "Note positions (string/fret, pitch, articulation) change when exporting to .gp.",
  "warning.export-structure-changed":
    "The structure (bar count, voices, beat count, chord size) changes when exporting to .gp.",
  "warning.export-lost-tie": "Ties may be lost or changed when exporting to .gp.",
  "warning.export-lost-hammer": "Hammer-ons / pull-offs may be lost or changed when exporting to .gp.",
  "warning.export-lost-slide": "Slides may be lost or changed when exporting to .gp.",
  "warning.export-lost-bend": "Bends may be lost or changed when exporting to .gp.",
  "warning.export-lost-vibrato": "Vibrato may be lost or changed when exporting to .gp.",
  "warning.export-lost-dead": "Dead notes may be lost or changed when exporting to .gp.",
  "warning.export-lost-ghost": "Ghost notes may be lost or changed when exporting to .gp.",
  "warning.export-lost-palmMute": "Palm mutes may be lost or changed when exporting to .gp.",
  "warning.export-lost-letRing": "Let ring may be lost or changed when exporting to .gp.",
  "warning.export-lost-accent": "Accents may be lost or changed when exporting to .gp.",
  "warning.export-lost-staccato": "Staccato may be lost or changed when exporting to .gp.",
  "warning.export-lost-tapping": "Tapping may be lost or changed when exporting to .gp.",
  "warning.export-lost-harmonic": "Harmonics may be lost or changed when exporting to .gp.",
  "warning.export-lost-trill": "Trills may be lost or changed when exporting to .gp.",
  "warning.export-lost-tuplet": "Tuplets may be lost or changed when exporting to .gp.",
  "warning.export-lost-dots": "Dots may be lost or changed when exporting to .gp.",
  "warning.export-lost-dynamics": "Dynamics may be lost or changed when exporting to .gp.",
  "warning.export-lost-text": "Beat text may be lost or changed when exporting to .gp.",
  "warning.export-lost-chord": "Chords may be lost or changed when exporting to .gp.",
  "warning.export-lost-strum": "Strums may be lost or changed when exporting to .gp.",
  "warning.export-lost-pickStroke": "Pick stroke direction may be lost or changed when exporting to .gp.",
  "warning.export-lost-tremolo": "Tremolo picking may be lost or changed when exporting to .gp.",
  "warning.export-lost-grace": "Grace notes may be lost or changed when exporting to .gp.",
  "warning.export-lost-whammy": "Whammy bar may be lost or changed when exporting to .gp.",
  "warning.export-lost-ottava": "Ottava may be lost or changed when exporting to .gp.",
  "warning.export-lost-lyrics": "Lyrics may be lost or changed when exporting to .gp.",
  "warning.export-lost-fingering": "Fingering may be lost or changed when exporting to .gp.",
  "warning.export-lost-systemBreaks": "System breaks are lost when exporting to .gp.",
  "warning.export-lost-pedalboard": "The pedalboard is lost when exporting to .gp.",
  "warning.export-lost-hiddenNotes": "Notes under a simile mark are left out when exporting to .gp.",
  "warning.repaired-fields": "Corrected or removed values that no song can have so the file could be opened.",
  "warning.repaired-systems-layout":
    "Removed invalid bar counts from the systems layout so the file could be opened.",
  "warning.repaired-system-breaks":
    "Removed system breaks that pointed outside the song so the file could be opened.",
  "warning.repaired-bend-points":
    "Corrected bend points that were out of range or out of order so the file could be opened.",
  "warning.repaired-whammy-points":
    "Corrected whammy points that were out of range or out of order so the file could be opened.",
  "warning.repaired-string-out-of-range":
    "Removed notes on strings the track does not have so the file could be opened.",
  "warning.repaired-duplicate-notes":
    "Removed notes that shared a string, key or drum with another note of their beat so the file could be opened.",
  "warning.repaired-sustain-pedals":
    "Removed sustain pedal marks that did not alternate between down and up so the file could be opened.",
} satisfies Messages;
