/*
 * Plans edits that concern the song as a whole: its texts and first tempo, and new tracks. Texts
 * and tempo become up to two commands, joined so that they land as a single edit.
 */
import { toolChoices } from "@quavrelle/bridge";
import { type EditCommand, isIntegerInRange, isTrackPresetId } from "@quavrelle/model";
import { addTrack, setInitialTempo, setSongInfo } from "../../editing/index.ts";
import { invalidArgs, type Planner, sequence, write } from "./plan.ts";

const TEXTS = ["title", "subtitle", "artist", "album", "words", "music"] as const;

export const planSetSongInfo: Planner = (args) => {
  // Null counts as given, and is then refused for not being a string.
  const given = TEXTS.filter((name) => args[name] !== undefined);
  const unreadable = given.find((name) => typeof args[name] !== "string");
  if (unreadable) return invalidArgs(`${unreadable} must be a string`);
  const { tempoBpm } = args;
  const commands: EditCommand[] = [];
  if (given.length > 0)
    commands.push(setSongInfo(Object.fromEntries(given.map((name) => [name, args[name]]))));
  if (tempoBpm !== undefined) {
    if (!isIntegerInRange(tempoBpm, 10, 400))
      return invalidArgs("tempoBpm must be an integer between 10 and 400");
    commands.push(setInitialTempo(tempoBpm));
  }
  // Reached with no commands when neither a text nor a tempo was sent; unknown field names don't
  // count.
  if (commands.length === 0) return invalidArgs("specify at least one field to change");
  return write(sequence(commands, "command.songInfo"));
};

export const planAddTrack: Planner = ({ preset }, { trackPresetName }) =>
  isTrackPresetId(preset)
    ? write(addTrack(preset, trackPresetName(preset)))
    : invalidArgs(`preset must be one of: ${toolChoices.trackPresets.join(" / ")}`);
