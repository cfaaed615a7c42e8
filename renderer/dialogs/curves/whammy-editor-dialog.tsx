import { WHAMMY_TYPES, type Whammy } from "@quavrelle/model";
import { useState } from "react";
import { Select, StepperInput } from "../../controls/index.ts";
import { setWhammy, whammyEditorTarget } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, EditButtons, Edited } from "../frame/index.ts";
import { CurveDrawing } from "./curve-drawing.tsx";
import { WHAMMY_PAPER } from "./paper.ts";
import { curveFor, depthOf, MAX_DEPTH } from "./whammy-curve.ts";

/** Edits what the whammy bar does at the beat under the cursor. */
export const WhammyEditorDialog = () => (
  <Edited find={whammyEditorTarget}>
    {(beat, finish) => (
      <WhammyEditor initial={beat.whammy ?? null} onFinish={(whammy) => finish(setWhammy(whammy))} />
    )}
  </Edited>
);

interface WhammyEditorProps {
  /** What it begins with; later changes of it are ignored. */
  initial: Whammy | null;
  /** Null leaves the bar alone. */
  onFinish: (whammy: Whammy | null) => void;
}

function WhammyEditor({ onFinish, ...props }: WhammyEditorProps) {
  const { t } = useT();
  const [initial] = useState(props.initial);
  const [type, setType] = useState(initial?.type ?? "dive");
  const [depth, setDepth] = useState(depthOf(initial));
  const points = curveFor(type, depth, initial);
  // A custom curve comes with an imported song; there is no way to draw one here.
  const types = WHAMMY_TYPES.filter((type) => type !== "custom" || initial?.type === "custom");

  return (
    <DialogShell
      title={t("dialog.whammy.title")}
      helpTopic="whammy"
      width={460}
      onClose={closeDialog}
      footer={
        <EditButtons
          clear={initial && { label: t("dialog.whammy.clear"), onClick: () => onFinish(null) }}
          onApply={() => onFinish({ type, points })}
        />
      }
    >
      <div className="curve-choice">
        <span>{t("dialog.whammy.kind")}</span>
        <Select
          ariaLabel={t("dialog.whammy.kindA11y")}
          value={type}
          options={types.map((value) => ({ value, label: t(`dialog.whammy.type.${value}`) }))}
          onChange={setType}
        />
        {type !== "custom" && (
          <>
            <span className="push" />
            <span>{t("dialog.whammy.depth")}</span>
            <StepperInput
              ariaLabel={t("dialog.whammy.depthA11y")}
              min={1}
              max={MAX_DEPTH}
              value={depth}
              onCommit={setDepth}
            />
          </>
        )}
      </div>
      <CurveDrawing paper={WHAMMY_PAPER} points={points} label={t("dialog.whammy.previewA11y")} />
      <p className="hint">{t(type === "custom" ? "dialog.whammy.customHint" : "dialog.whammy.hint")}</p>
    </DialogShell>
  );
}
