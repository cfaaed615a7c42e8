import { DRUM_FAMILIES, drumChoices, resolveDrumLabel } from "@quavrelle/model";
import { useStore } from "zustand";
import { Checkbox } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";

const CHOICES = drumChoices();

/** Chooses the drums that the pads under the score show first. */
export function DrumPadSettings() {
  const { t } = useT();
  const chosen = useStore(uiSettingsStore, (state) => state.primaryDrumMidis);
  const choose = (midi: number) => (isOn: boolean) =>
    uiSettingsStore.setPrimaryDrumMidis(isOn ? [...chosen, midi] : chosen.filter((other) => other !== midi));
  return DRUM_FAMILIES.map((family) => {
    const drums = CHOICES.filter((drum) => drum.family === family);
    return (
      drums.length > 0 && (
        <fieldset key={family} className="drum-choices">
          <legend>{t(`music.drumFamily.${family}`)}</legend>
          <div>
            {drums.map(({ outputMidiNumber, label }) => (
              // biome-ignore lint/a11y/noLabelWithoutControl: the check box is one
              <label key={outputMidiNumber}>
                <Checkbox checked={chosen.includes(outputMidiNumber)} onChange={choose(outputMidiNumber)} />
                {resolveDrumLabel(label, outputMidiNumber, t)}
              </label>
            ))}
          </div>
        </fieldset>
      )
    );
  });
}
