import type { PercussionArticulation } from "@quavrelle/model";
import { bendCarryDigest } from "../bends/carry.ts";
import { Hash } from "../hash.ts";
import type { MasterBarContext, MasterBarInput, StaffBarContext, StandardContext } from "../types/context.ts";

/*
 * Reuse keys: a measurement is taken over when the bar record is the same and these texts are equal. Whatever a
 * bar inherits must therefore stand in them. They are built for every bar after every edit, so they are cheap.
 */

const flag = (isSet: boolean, letter: string) => (isSet ? letter : "");

/** A free text as part of a key: with its length in front when it could be taken for something else. */
const freeText = (text = "") => (/^\d|[',/:|@-]/.test(text) ? `${text.length}'${text}` : text);

const endingsKey = (endings: readonly number[] | undefined) => endings?.join("-") ?? "";

export function masterBarKey(bar: MasterBarContext): string {
  const { section } = bar;
  return [
    flag(bar.showTimeSignature, "T"),
    flag(bar.timeSignatureCommon, "C"),
    flag(bar.isFreeTime, "F"),
    flag(bar.repeatStart, "S"),
    bar.repeatCount > 0 ? `E${bar.repeatCount}` : "",
    flag(bar.isDoubleBar, "D"),
    flag(bar.isLast, "L"),
    bar.barLineLeft ?? "",
    bar.barLineRight ?? "",
    bar.previousBarLineRight ?? "",
    endingsKey(bar.alternateEndings),
    endingsKey(bar.previousAlternateEndings),
    endingsKey(bar.nextAlternateEndings),
    bar.fermata?.map(({ offset, type }) => `${offset}${type}`).join("-") ?? "",
    section ? `${freeText(section.marker)}/${freeText(section.text)}` : "",
    bar.tempoChanges?.map(({ position, bpm, label }) => `${position}@${bpm}${freeText(label)}`).join("-") ??
      "",
    bar.tempoRamps
      ?.map(
        (ramp) =>
          `${ramp.markIndex ?? ""}${ramp.word ?? ""}${ramp.from}>${ramp.to}${flag(ramp.continues, "+")}`,
      )
      .join("-") ?? "",
    bar.directions?.join("-") ?? "",
    bar.displayScale === undefined ? "" : `W${bar.displayScale}`,
  ].join(",");
}

export const masterBarInput = (context: MasterBarContext): MasterBarInput => ({
  context,
  key: masterBarKey(context),
});

function standardKey(standard: StandardContext | undefined): string {
  if (!standard) return "";
  const { pitch } = standard;
  return `${standard.clef},${standard.clefOttava ?? ""},${standard.previousClef ?? ""},${
    standard.previousClefOttava ?? ""
  },${standard.keySignature},${standard.previousKeySignature},${standard.nextKeySignature ?? ""},${
    pitch.tuning?.join(".") ?? ""
  },${pitch.capo},${pitch.transposition},${pitch.displayTransposition}`;
}

export function barContextKey(context: StaffBarContext): string {
  const { timeSignature, beamingRule, masterBar } = context;
  const flags =
    flag(context.hideDynamics, "H") +
    flag(context.chordDiagramsInScore, "D") +
    flag(context.autoLetRing, "R") +
    flag(context.hideUselessRests, "U") +
    flag(context.hideTupletBracket, "T") +
    flag(context.isFirstBar, "1");
  const dynamics = context.previousDynamics
    ? Array.from(context.previousDynamics, (level) => level ?? "-").join(".")
    : "";
  return `${timeSignature.numerator}/${timeSignature.denominator}|${
    beamingRule ? `${beamingRule.duration}:${beamingRule.groups.join("-")}` : ""
  }|${context.tiedNoteDisplay}|${context.lineCount}|${context.barNumberDigits}:${context.barNumberDisplay}|${
    context.staffKind
  }:${context.trackStaves}:${standardKey(context.standard)}:${context.percussionDigest}|${masterBar.key}|${
    flags + dynamics
  }|${context.bendCarry ? bendCarryDigest(context.bendCarry) : ""}${flag(context.sustainPedalDown, "P")}`;
}

/** A short text that changes with a drum kit. */
export function percussionDigest(articulations: readonly PercussionArticulation[]): string {
  const hash = new Hash();
  hash.word(articulations.length);
  for (const articulation of articulations) {
    hash.word(articulation.staffLine);
    hash.text(articulation.noteHeadDefault ?? "");
    hash.text(articulation.noteHeadHalf ?? "");
    hash.text(articulation.noteHeadWhole ?? "");
    hash.text(articulation.techniqueSymbol ?? "");
    hash.text(articulation.techniqueSymbolPlacement ?? "");
  }
  return hash.state().join(".");
}
