import { getBeat } from "@quavrelle/model";
import { setTuplet, TUPLET_DENOMINATORS } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, Edited } from "../frame/index.ts";

/** Makes tuplets of the selected beats. */
export const TupletDialog = () => (
  <Edited find={(model, { focus }) => getBeat(model, focus)}>
    {(_, finish) => <TupletButtons onChoose={(numerator) => finish(setTuplet(numerator))} />}
  </Edited>
);

/** Null makes plain beats. */
function TupletButtons({ onChoose }: { onChoose: (numerator: number | null) => void }) {
  const { t } = useT();
  return (
    <DialogShell
      title={t("dialog.tuplet.title")}
      onClose={closeDialog}
      footer={
        <>
          <button type="button" className="btn-danger" onClick={() => onChoose(null)}>
            {t("dialog.tuplet.clear")}
          </button>
          <span className="spacer" />
          <button type="button" className="btn" onClick={closeDialog}>
            {t("common.cancel")}
          </button>
        </>
      }
    >
      <div className="choices">
        {Object.entries(TUPLET_DENOMINATORS).map(([numerator, denominator], index) => (
          <button
            key={numerator}
            type="button"
            className="btn num"
            // biome-ignore lint/a11y/noAutofocus: most tuplets are triplets, which Enter makes at once
            autoFocus={index === 0}
            onClick={() => onChoose(Number(numerator))}
          >
            {numerator}:{denominator}
          </button>
        ))}
      </div>
    </DialogShell>
  );
}
