/*
 * Draws one pedal as a card with its name, parameter controls, remove button and footswitch. The
 * module looked up from the slot's type and model supplies the texts, the colour, the parameter
 * list and the drawing. The slot itself is never changed here: the controls send edits with the
 * slot's id to editShownBoard, and the card shows the outcome once it gets a new pedal prop. Its
 * own state is just the place of the open context menu.
 */
import type { PedalSlotModel } from "@quavrelle/model";
import { type CSSProperties, type MouseEvent, useState } from "react";
import {
  ContextMenu,
  classes,
  type DragReorder,
  IconChevronDown,
  IconClose,
  MenuAnchor,
  RotaryKnob,
  Select,
  Tooltip,
} from "../../controls/index.ts";
import {
  defaultParamsOf,
  getPedalModule,
  modelsOf,
  type ParamSpec,
  type PedalKind,
  type PedalModule,
} from "../../sound/index.ts";
import { useT } from "../../state/index.ts";
import { editShownBoard } from "./shown-board.ts";

interface PedalCardProps {
  readonly pedal: PedalSlotModel;
  readonly readOnly: boolean;
  /**
   * Undefined on a read-only board; spreading undefined onto the article adds nothing.
   */
  readonly dragProps: ReturnType<DragReorder["dragProps"]> | undefined;
  readonly isDragging: boolean;
  readonly isDropTarget: boolean;
}

/** One pedal: its name, its knobs and its footswitch. */
export function PedalCard({ pedal, readOnly, dragProps, isDragging, isDropTarget }: PedalCardProps) {
  const { t } = useT();
  // Viewport coordinates of the right click, spread into ContextMenu as x and y. Null keeps the
  // menu closed.
  const [menuPlace, setMenuPlace] = useState<{ x: number; y: number } | null>(null);
  const module = getPedalModule(pedal.type, pedal.model);
  const name = t(module.brand.nameKey);
  // Names what a press will do, not the present state: a bypassed pedal offers to enable it. The
  // footswitch's tooltip and the context menu share this text.
  const switchText = t(pedal.bypass ? "pedal.action.enable" : "pedal.action.bypass");
  // Sends the wanted state rather than a bare "flip", worked out from the pedal as it was last
  // rendered.
  const toggle = () => editShownBoard({ kind: "bypass", slotId: pedal.id, bypass: !pedal.bypass });
  const remove = () => editShownBoard({ kind: "remove", slotId: pedal.id });

  function openMenu(event: MouseEvent) {
    // Comes before the read-only check, so the browser's own menu stays away even where no other
    // opens in its place.
    event.preventDefault();
    if (!readOnly) setMenuPlace({ x: event.clientX, y: event.clientY });
  }

  const className = classes(
    "pedal",
    pedal.bypass && "is-bypassed",
    isDragging && "is-dragging",
    isDropTarget && "is-drop-target",
  );
  // dragProps is spread last, so a prop in it would win over one of the same name above it,
  // onContextMenu included.
  return (
    <article
      className={className}
      aria-label={name}
      style={{ "--enclosure": module.brand.enclosureColor } as CSSProperties}
      onContextMenu={openMenu}
      {...dragProps}
    >
      <header>
        <PedalName pedal={pedal} module={module} name={name} readOnly={readOnly} />
        {pedal.bypass && <em>bypass</em>}
        <Tooltip label={t("pedal.action.removeTooltip")}>
          <button
            type="button"
            className="pedal-x"
            aria-label={t("pedal.a11y.remove", { pedal: name })}
            disabled={readOnly}
            onClick={remove}
          >
            <IconClose size={10} />
          </button>
        </Tooltip>
      </header>
      <div className="pedal-params">
        {module.paramSpec.map((spec) => (
          <ParamControl key={spec.key} pedal={pedal} spec={spec} readOnly={readOnly} />
        ))}
      </div>
      <footer>
        <PedalArt module={module} />
        <i className={pedal.bypass ? "led" : "led is-on"} />
        <Tooltip label={switchText}>
          <button
            type="button"
            className="footswitch"
            aria-pressed={pedal.bypass}
            aria-label={t("pedal.a11y.bypass", { pedal: name })}
            disabled={readOnly}
            onClick={toggle}
          />
        </Tooltip>
      </footer>
      {menuPlace && (
        <ContextMenu
          {...menuPlace}
          ariaLabel={t("pedal.a11y.actions", { pedal: name })}
          onClose={() => setMenuPlace(null)}
          items={[
            { key: "bypass", label: switchText, onSelect: toggle },
            { key: "remove", label: t("pedal.action.remove"), onSelect: remove },
          ]}
        />
      )}
    </article>
  );
}

interface PedalNameProps {
  readonly pedal: PedalSlotModel;
  readonly module: PedalModule;
  readonly name: string;
  readonly readOnly: boolean;
}

/** The name, behind which stand the other models of its kind, if there are any. */
function PedalName({ pedal, module, name, readOnly }: PedalNameProps) {
  const { t } = useT();
  const models = modelsOf(pedal.type);
  const description = t(module.brand.descriptionKey);
  // With a single model there is nothing to switch to, so the name is plain text and not a button.
  if (models.length === 1) {
    return (
      <Tooltip label={description} describeOnly>
        <span className="pedal-name">{name}</span>
      </Tooltip>
    );
  }
  // The edit hands over the full defaults of the new model, not the values that the knobs show
  // now, since another model may have other parameters.
  const switchTo = (other: PedalModule) =>
    editShownBoard({
      kind: "model",
      slotId: pedal.id,
      model: other.model,
      params: defaultParamsOf(other),
    });
  // The current model is marked by comparing objects, which relies on getPedalModule and modelsOf
  // giving out the same module object for the same model.
  return (
    <MenuAnchor
      label={t("pedal.a11y.switchModel", { pedal: name })}
      items={models.map((other) => ({
        key: other.model,
        label: t(other.brand.nameKey),
        active: other === module,
        onSelect: () => switchTo(other),
      }))}
    >
      {(trigger) => (
        <Tooltip label={description} describeOnly>
          <button type="button" className="pedal-name" disabled={readOnly} {...trigger}>
            {name}
            <IconChevronDown size={9} />
          </button>
        </Tooltip>
      )}
    </MenuAnchor>
  );
}

interface ParamControlProps {
  readonly pedal: PedalSlotModel;
  readonly spec: ParamSpec;
  readonly readOnly: boolean;
}

/** One parameter of a pedal: a knob, or a list where it is a choice. */
function ParamControl({ pedal, spec, readOnly }: ParamControlProps) {
  const { t } = useT();
  const label = t(spec.labelKey);
  // A slot may lack a value, as one with empty params does; the default of the spec then stands
  // in. With ?? a stored 0 is kept, which || would replace.
  const value = pedal.params[spec.key] ?? spec.default;
  // Sends just the one changed key. RotaryKnob gets this function itself, so a second argument
  // from it reaches editShownBoard as since; the select passes its index alone.
  const change = (next: number, since?: number) =>
    editShownBoard({ kind: "params", slotId: pedal.id, params: { [spec.key]: next } }, since);
  // Where the spec has options, the value is an index into that list. It is rounded to hit an
  // entry: 1.4 selects the second option.
  return (
    <div className={spec.options ? "param is-choice" : "param"}>
      <span>{label}</span>
      {spec.options ? (
        <Select
          ariaLabel={label}
          value={Math.round(value)}
          onChange={(index) => change(index)}
          options={spec.options.map((text, index) => ({ value: index, label: text }))}
          disabled={readOnly}
        />
      ) : (
        <RotaryKnob
          size={30}
          value={value}
          min={spec.min}
          max={spec.max}
          curve={spec.curve ?? "linear"}
          onChange={change}
          ariaLabel={label}
          valueText={formatParamValue(spec, value)}
          disabled={readOnly}
        />
      )}
    </div>
  );
}

/** The value in about three figures, with its unit: "3200Hz", "-24.0dB", "0.30". */
export function formatParamValue({ unit }: Pick<ParamSpec, "unit">, value: number): string {
  const size = Math.abs(value);
  // The magnitude decides, so -24 counts as 24 and gets one decimal. The choice comes before the
  // rounding: 99.96 still gets one decimal and reads "100.0".
  const decimals = size >= 100 ? 0 : size >= 10 ? 1 : 2;
  return `${value.toFixed(decimals)}${unit ?? ""}`;
}

/** The picture on a pedal. */
function PedalArt({ module: { category, model } }: { readonly module: PedalModule }) {
  // The key joins category and model, such as "delay.standard". The cast turns off the compiler's
  // check here, so a module without an entry in PEDAL_ART would give undefined, and reading its
  // path would throw. A new model therefore needs its drawing; once its kind is in PedalKind, the
  // Record type demands one.
  const drawing = PEDAL_ART[`${category}.${model}` as PedalKind];
  return (
    <svg className="pedal-art" viewBox="0 0 48 16" aria-hidden="true">
      {drawing.path && <path d={drawing.path} />}
      {drawing.circles?.map(([cx, cy, r]) => (
        <circle key={`${cx} ${r}`} cx={cx} cy={cy} r={r} />
      ))}
    </svg>
  );
}

/**
 * Either part may be missing and then draws nothing. Circles are keyed by centre x and radius, so
 * no two in one drawing may share both.
 */
interface Drawing {
  readonly path?: string;
  /** Centre and radius. */
  readonly circles?: readonly (readonly [cx: number, cy: number, r: number])[];
}

/** What is painted on each model, on a field of 48 x 16. */
const PEDAL_ART: Readonly<Record<PedalKind, Drawing>> = {
  "compressor.standard": { path: "M8 3v10l10-5zM40 3v10l-10-5zM24 5v6" },
  "overdrive.standard": { path: "M3 13c4-14 10-14 14 0M17 13c4-14 10-14 14 0M31 13c4-14 10-14 14 0" },
  "overdrive.transparent": { path: "M4 13c10-14 30-14 40 0" },
  "distortion.standard": { path: "M4 12l6-8 6 8 6-8 6 8 6-8 6 8 4-5" },
  "distortion.yellow": { path: "M8 8h11M19 3v10l10-5zM29 3v10M29 8h11" },
  "distortion.fuzz": { path: "M4 9l2-5 3 9 2-7 3 4 2-8 3 11 3-9 2 5 3-7 2 10 3-8 2 6 3-9 2 8 3-5 2 3" },
  "eq3.standard": {
    path: "M12 2v12M24 2v12M36 2v12",
    circles: [
      [12, 10, 2],
      [24, 5, 2],
      [36, 8, 2],
    ],
  },
  "chorus.standard": { path: "M5 6q5-6 10 0t10 0 10 0 8 0M5 12q5-6 10 0t10 0 10 0 8 0" },
  "modulation.phaser": {
    circles: [
      [20, 8, 6],
      [28, 8, 6],
    ],
  },
  "modulation.flanger": { path: "M5 13C18 13 28 3 43 3M5 3c13 0 23 10 38 10" },
  "modulation.tremolo": { path: "M9 10V6M15 14V2M21 10V6M27 14V2M33 10V6M39 14V2" },
  "delay.standard": { path: "M10 14V2M20 14V5M30 14V8M40 14v-3" },
  "reverb.hall": { path: "M8 14c0-16 32-16 32 0M14 14c0-10 20-10 20 0M20 14c0-5 8-5 8 0" },
  "reverb.plate": {
    path: "M5 3h38v10H5z",
    circles: [
      [11, 8, 0.8],
      [37, 8, 0.8],
    ],
  },
  "reverb.spring": {
    path: "M3 8h9q2-9 4 0t-1 3q1-12 5-3t-1 3q1-12 5-3t-1 3q1-12 5-3t-1 3q1-12 5-3t-1 3q1-12 5-3h9",
  },
  "reverb.ambient": { path: "M6 14c8-7 28-7 36 0", circles: [[24, 4, 2]] },
  "reverb.shimmer": { path: "M10 14c0-12 20-12 20 0M15 14c0-6 10-6 10 0M37 2v5M34.5 4.5h5M41 9v4M39 11h4" },
  "ampsim.standard": { path: "M19 11V6a5 5 0 0 1 10 0v5zM22 11v4M26 11v4" },
  "ampsim.brit": { path: "M13 13 11 3l7 5 6-6 6 6 7-5-2 10z" },
  "ampsim.us": { path: "M24 1.5l1.9 4.4 4.8.4-3.6 3.2 1.1 4.7-4.2-2.5-4.2 2.5 1.1-4.7-3.6-3.2 4.8-.4z" },
  "ampsim.higain": { path: "M26 1l-7 8h5l-2 6 7-8h-5z" },
  "ampsim.bass": { path: "M6 6q4.5-7 9 0t9 0 9 0 9 0M6 13h36" },
  "cabinet.standard": {
    circles: [
      [24, 8, 6.5],
      [24, 8, 2.5],
    ],
  },
};
