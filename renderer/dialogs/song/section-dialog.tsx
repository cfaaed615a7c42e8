import type { Section } from "@quavrelle/model";
import { useState } from "react";
import { setSection } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, EditButtons, Edited, Setting } from "../frame/index.ts";

const MAX_MARKER_LENGTH = 4;

/** Names the part of the song that starts with the bar under the cursor. */
export const SectionDialog = () => (
  <Edited find={(model, { focus }) => model.masterBars[focus.barIndex]}>
    {({ section }, finish) => (
      <SectionForm initial={section} onFinish={(text, marker) => finish(setSection(text, marker))} />
    )}
  </Edited>
);

interface SectionFormProps {
  initial: Section | undefined;
  /** Two empty texts end the section. */
  onFinish: (text: string, marker: string) => void;
}

function SectionForm({ initial, onFinish }: SectionFormProps) {
  const { t } = useT();
  const [text, setText] = useState(initial?.text ?? "");
  const [marker, setMarker] = useState(initial?.marker ?? "");

  return (
    <DialogShell
      title={t("dialog.section.title")}
      width={440}
      onClose={closeDialog}
      onSubmit={() => onFinish(text.trim(), marker.trim())}
      footer={
        <EditButtons
          clear={initial && { label: t("dialog.section.delete"), onClick: () => onFinish("", "") }}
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
