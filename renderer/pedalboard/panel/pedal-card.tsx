/*
 * Draws one pedal of the row from its slot and the module found for its type and model: the module
 * gives names, colour and parameter list, the slot gives the current settings. The knobs, the
 * footswitch, the remove button, the context menu and the model menu all end in editShownBoard
 * with the slot's id. The card itself remembers just where its context menu is open, so the rest
 * follows the board it is given.
 */
import type { PedalSlotModel } from "@quavrelle/model";
import { type CSSProperties, type MouseEvent, useState } from "react";
import { defaultParamsOf, getPedalModule, modelsOf, type PedalModule } from "../../audio/index.ts";
import { ContextMenu, classes, type DragReorder, MenuAnchor, Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconChevronDown, IconClose } from "../../icons/index.ts";
import { ParamControl } from "./param-control.tsx";
import { PedalArt } from "./pedal-art.tsx";
import { editShownBoard } from "./shown-board.ts";

interface PedalCardProps {
  readonly pedal: PedalSlotModel;
  readonly readOnly: boolean;
  /**
   * Undefined in a read-only row; spreading undefined adds no attributes, so the card then has no
   * drag handlers.
   */
  readonly dragProps: ReturnType<DragReorder["dragProps"]> | undefined;
  readonly isDragging: boolean;
  readonly isDropTarget: boolean;
}

/** One pedal: its name, its knobs and its footswitch. */
export function PedalCard({ pedal, readOnly, dragProps, isDragging, isDropTarget }: PedalCardProps) {
  const { t } = useT();
  // Where the context menu stands, in window coordinates; null means that it is closed.
  const [menuPlace, setMenuPlace] = useState<{ x: number; y: number } | null>(null);
  const module = getPedalModule(pedal.type, pedal.model);
  const name = t(module.brand.nameKey);
  // Names what a press will do, not the present state: a bypassed pedal offers "enable".
  const switchText = t(pedal.bypass ? "pedal.action.enable" : "pedal.action.bypass");
  // Shared by the footswitch and the context menu. The edit carries the wanted value, worked out
  // from the pedal of this render, rather than an order to flip whatever is there.
  const toggle = () => editShownBoard({ kind: "bypass", slotId: pedal.id, bypass: !pedal.bypass });
  const remove = () => editShownBoard({ kind: "remove", slotId: pedal.id });

  function openMenu(event: MouseEvent) {
    // The browser's own menu is held back even on a read-only board, where nothing opens in its
    // place.
    event.preventDefault();
    if (!readOnly) setMenuPlace({ x: event.clientX, y: event.clientY });
  }

  const className = classes(
    "pedal",
    pedal.bypass && "is-bypassed",
    isDragging && "is-dragging",
    isDropTarget && "is-drop-target",
  );
  // dragProps is spread after the other attributes, so a property of the same name in it would
  // take the place of className, style or onContextMenu here.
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
        <PedalArt category={pedal.type} model={pedal.model} />
        <i className={pedal.bypass ? "led" : "led is-on"} />
        <Tooltip label={switchText}>
          <button
            type="button"
            className="footswitch"
            aria-pressed={!pedal.bypass}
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
  // The models of the same pedal type, the current one among the choices of the menu below.
  const models = modelsOf(pedal.type);
  const description = t(module.brand.descriptionKey);
  // With a single model there is nothing to switch to, so the name is plain text instead of a menu
  // button.
  if (models.length === 1) {
    return (
      <Tooltip label={description} describeOnly>
        <span className="pedal-name">{name}</span>
      </Tooltip>
    );
  }
  // The new model comes with its own default parameters, so knob settings of the old one are not
  // carried over in the edit; the slot id stays the one being changed.
  const switchTo = (other: PedalModule) =>
    editShownBoard({
      kind: "model",
      slotId: pedal.id,
      model: other.model,
      params: defaultParamsOf(other),
    });
  // The active entry is found by object identity, which needs modelsOf and getPedalModule to hand
  // out the same module objects.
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
