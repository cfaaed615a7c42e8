import { BEND_TYPES, type Bend, type BendType } from "@quavrelle/model";
import { type MouseEvent, useState } from "react";
import { Select } from "../../controls/index.ts";
import { bendEditorTarget, setBend, setGraceBend } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, EditButtons, Edited } from "../frame/index.ts";
import { BEND_PRESETS, FULL_BEND, withoutColumn, withPoint } from "./bend-curve.ts";
import { CurveDrawing } from "./curve-drawing.tsx";
import { BEND_PAPER, crossingAt } from "./paper.ts";

/** Edits the bend of the note under the cursor. */
export const BendEditorDialog = () => (
  <Edited find={bendEditorTarget}>
    {(note, finish, { focus }) => (
      <BendEditor
        initial={note.bend ?? null}
        onFinish={(bend) => finish(focus.isGrace ? setGraceBend(bend) : setBend(bend))}
      />
    )}
  </Edited>
);

interface BendEditorProps {
  initial: Bend | null;
  /** Null takes the bend away. */
  onFinish: (bend: Bend | null) => void;
}

function BendEditor({ initial, onFinish }: BendEditorProps) {
  const { t } = useT();
  const [{ type, points }, setCurve] = useState(initial ?? FULL_BEND);

  const crossingUnder = ({ currentTarget, clientX, clientY }: MouseEvent) => {
    const { left, top } = currentTarget.getBoundingClientRect();
    return crossingAt(BEND_PAPER, clientX - left, clientY - top);
  };
  return (
    <DialogShell
      title={t("dialog.bend.title")}
      helpTopic="bend"
      width={460}
      onClose={closeDialog}
      footer={
        <EditButtons
          clear={initial && { label: t("dialog.bend.clear"), onClick: () => onFinish(null) }}
          onApply={() => onFinish({ type, points })}
        />
      }
    >
      <div className="curve-choice">
        {Object.entries(BEND_PRESETS).map(([name, preset]) => (
          <button key={name} type="button" className="btn" onClick={() => setCurve(preset)}>
            {name}
          </button>
        ))}
      </div>
      <div className="curve-choice">
        <span>{t("dialog.bend.kind")}</span>
        <Select
          ariaLabel={t("dialog.bend.kindA11y")}
          value={type}
          options={BEND_TYPES.map((value) => ({ value, label: t(`dialog.bend.type.${value}`) }))}
          onChange={(type: BendType) => setCurve({ type, points })}
        />
      </div>
      <CurveDrawing
        paper={BEND_PAPER}
        points={points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }))}
        label={t("dialog.bend.gridA11y")}
        onClick={(event) => setCurve({ type: "custom", points: withPoint(points, crossingUnder(event)) })}
        onDoubleClick={(event) =>
          setCurve({ type: "custom", points: withoutColumn(points, crossingUnder(event).offset) })
        }
      />
      <p className="hint">{t("dialog.bend.hint")}</p>
    </DialogShell>
  );
}
