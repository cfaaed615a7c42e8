/*
 * Turns a song without a .gp file into an archive by first building a tiny valid score and then
 * letting archiveFromModel write the song over it. The song needs at least one track, because the
 * first one shapes the skeleton's only track, its bar and its flags. The score text is put
 * together from the plain rows, encoded beside the configuration and style entries, and handed to
 * deriveGpArchive as a list of archive entries. The result shares no state with the song.
 */
import { createEmptySong, type SongModel, type TrackModel } from "@quavrelle/model";
import {
  BINARY_STYLESHEET_ENTRY,
  deriveGpArchive,
  type GpArchive,
  LAYOUT_CONFIGURATION_ENTRY,
  PART_CONFIGURATION_ENTRY,
  SCORE_GPIF_ENTRY,
  VERSION_ENTRY,
} from "../archive/archive.ts";
import { encodeLayoutConfiguration, encodePartConfiguration } from "../archive/configurations.ts";
import { encodeBinaryStylesheetEntries } from "../archive/stylesheet.ts";
import { serializeElement, setAttribute } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { type ArchiveExport, archiveFromModel } from "./archive.ts";
import { withText } from "./fields.ts";
import { PLAIN_MASTER_BAR, plainBar, plainTrack } from "./new-rows.ts";
import { styleEntries, usualFlags } from "./writers/song.ts";

/** Writes a song that came from no .gp file into an archive of its own. */
export const archiveFromModelSeedless = async (song: SongModel): Promise<ArchiveExport> =>
  archiveFromModel(song, skeletonArchive(song.tracks[0]!));

/** What a song is written over that came from no .gp file: an archive as small as Guitar Pro has them, for one staff. */
function skeletonArchive(staff: TrackModel): GpArchive {
  // TextEncoder always gives UTF-8, which is what the XML declaration in the score text promises.
  const text = (content: string): Uint8Array => new TextEncoder().encode(content);
  // One flag entry for the one track; the same view object serves as both score views below.
  const view = { isMultiRest: false, trackFlags: [usualFlags(staff)] };
  const layout = {
    zoomLevel: 4,
    view: 1,
    isMultiVoiceCursor: false,
    trackVisibility: [true],
    unknownTrackFlags: [255],
    trailingValue: 0,
  };
  // Sizes here have to agree with the score text: one visible track, one flag entry per view. The
  // styles come from an empty song, so the song's own styles are left for the later writing step.
  const contents: readonly (readonly [name: string, data: Uint8Array])[] = [
    ["Content/", text("")],
    [BINARY_STYLESHEET_ENTRY, encodeBinaryStylesheetEntries(styleEntries(createEmptySong(), () => true))],
    [LAYOUT_CONFIGURATION_ENTRY, encodeLayoutConfiguration(layout, 1)],
    [PART_CONFIGURATION_ENTRY, encodePartConfiguration({ scoreViews: [view, view], trailingValue: 0 })],
    ["Content/Preferences.json", text("{}")],
    [SCORE_GPIF_ENTRY, text(scoreText(staff))],
    [VERSION_ENTRY, text("7.0")],
  ];
  // A trailing slash alone decides what a directory is: "Content/" becomes one,
  // "Content/Preferences.json" doesn't.
  return deriveGpArchive({
    entries: contents.map(([name, data]) => ({
      name,
      isDirectory: name.endsWith("/"),
      data,
      preserved: null,
    })),
    diskNumber: 0,
    centralDirectoryDisk: 0,
    comment: text(""),
  });
}

/** The staff with one empty bar. */
const scoreText = (staff: TrackModel): string => `<?xml version="1.0" encoding="utf-8"?>
<GPIF>
<GPVersion>7</GPVersion>
<GPRevision>12020</GPRevision>
<Encoding>
<EncodingDescription>GP7</EncodingDescription>
</Encoding>
<Score>
<Title><![CDATA[]]></Title>
<SubTitle><![CDATA[]]></SubTitle>
<Artist><![CDATA[]]></Artist>
<Album><![CDATA[]]></Album>
<Words><![CDATA[]]></Words>
<Music><![CDATA[]]></Music>
<WordsAndMusic><![CDATA[]]></WordsAndMusic>
<Copyright><![CDATA[]]></Copyright>
<Tabber><![CDATA[]]></Tabber>
<Instructions><![CDATA[]]></Instructions>
<Notices><![CDATA[]]></Notices>
<ScoreSystemsDefaultLayout>3</ScoreSystemsDefaultLayout>
<ScoreSystemsLayout></ScoreSystemsLayout>
<ScoreZoomPolicy>Value</ScoreZoomPolicy>
<ScoreZoom>1</ScoreZoom>
</Score>
<MasterTrack>
<Tracks>0</Tracks>
<Automations>
<Automation>
<Type>Tempo</Type>
<Linear>false</Linear>
<Bar>0</Bar>
<Position>0</Position>
<Visible>true</Visible>
<Value>120 2</Value>
</Automation>
</Automations>
<RSE>
<Master>
<Effect id="I01_VolumeAndPan">
<Parameters>0.76 0.5</Parameters>
</Effect>
</Master>
</RSE>
</MasterTrack>
<AudioTracks>
</AudioTracks>
<Tracks>
${row(plainTrack([staff], []))}
</Tracks>
<MasterBars>
${serializeElement(withText(PLAIN_MASTER_BAR, "Bars", 0))}
</MasterBars>
<Bars>
${row(withText(plainBar(staff), "Voices", "-1 -1 -1 -1"))}
</Bars>
<Voices>
</Voices>
<Beats>
</Beats>
<Notes>
</Notes>
<Rhythms>
</Rhythms>
</GPIF>
`;

/**
 * The track and the bar both get id 0, since the master track's Tracks and the master bar's Bars
 * name them by that number. Another id here would leave those references pointing at nothing.
 */
const row = (element: XmlElement): string => serializeElement(setAttribute(element, "id", "0"));
