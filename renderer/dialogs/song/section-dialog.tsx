import type { Section } from "@quavrelle/model";
import { type FormEvent, useState } from "react";
import { setSection } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, EditButtons, Edited, Setting } from "../frame/index.ts";

const MAX_MARKER_LENGTH = 4;

/** Names the part of the song that starts with the bar under the cursor. */
export const SectionDialog = () => (
  <Edited find={(model, { focus }) => model.masterBars[focus.barIndex]}>
    {({ section }, apply) => (
      <SectionForm initial={section} onApply={(text, marker) => apply(setSection(text, marker))} />
    )}
  </Edited>
);

interface SectionFormProps {
  initial: Section | undefined;
  /** Two empty texts end the section. */
  onApply: (text: string, marker: string) => void;
}

function SectionForm({ initial, onApply }: SectionFormProps) {
  const { t } = useT();
  const [text, setText] = useState(initial?.text ?? "");
  const [marker, setMarker] = useState(initial?.marker ?? "");

  const finish = (text: string, marker: string) => {
    onApply(text.trim(), marker.trim());
    closeDialog();
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    finish(text, marker);
  };
  return (
    <DialogShell
      title={t("dialog.section.title")}
      width={440}
      onClose={closeDialog}
      onSubmit={submit}
      footer={
        <EditButtons
          clear={initial && { label: t("dialog.section.delete"), onClick: () => finish("", "") }}
        />
      }
    >
      <Setting label={t("dialog.section.text")}>
        <input
          type="text"
          className="field"
          aria-label={t("dialog.section.text")}
          placeholder={t("dialog.section.textPlaceholder")}
          // biome-ignore lint/a11y/noAutofocus: the name is what the dialog is for
          autoFocus
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </Setting>
      <Setting label={t("dialog.section.marker")}>
        <input
          type="text"
          className="field"
          aria-label={t("dialog.section.marker")}
          placeholder={t("dialog.section.markerPlaceholder")}
          maxLength={MAX_MARKER_LENGTH}
          value={marker}
          onChange={(event) => setMarker(event.target.value)}
        />
      </Setting>
    </DialogShell>
  );
}
