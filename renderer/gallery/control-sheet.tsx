/*
 * Draws the shared controls in three columns, many of them in several states such as on, off and
 * disabled. `ControlSheet` only places the sections, which take no props and don't depend on each
 * other. A control that should react sits in a `Held`, which starts with `from` and hands its
 * child a value and a setter; a control outside one mostly has a fixed value and a handler that
 * does nothing. The context menu, the drag list and the dialogs keep their state in their own
 * section. The sample menu, sounds and dialogs are built once, at module level.
 */
import { type ReactNode, useState } from "react";
import {
  AddPopover,
  AddPopoverSubmit,
  Checkbox,
  CollapsibleGroup,
  ConfirmDialog,
  ContextMenu,
  DialogShell,
  IconBend,
  IconCrescendo,
  IconDash,
  IconDecrescendo,
  IconGrip,
  IconMetronome,
  IconPlay,
  IconPop,
  IconRealtimeRecord,
  IconSlap,
  IconSlide,
  IconTapping,
  IconToggle,
  IconToggleGroup,
  IconVibrato,
  InspectorGroup,
  InspectorList,
  InspectorListItem,
  InspectorRow,
  InspectorSquareButton,
  InspectorTextField,
  type MenuItem,
  NoteValueControl,
  NumberField,
  PanelTabs,
  PromptDialog,
  RotaryKnob,
  SegmentedControl,
  Select,
  Slider,
  SplitButton,
  StepperInput,
  TextField,
  ToggleSwitch,
  Tooltip,
  UnsavedChangesDialog,
  useDragReorder,
  ValueButton,
} from "../controls/index.ts";
import { Held } from "../controls/testing/held.tsx";

/**
 * Stands in where a control requires a handler but its value is fixed in the markup. Using such a
 * control changes no state here, so its value prop stays what is written.
 */
const nothing = () => {};

/**
 * The value is the plain name and the label is markup: "mf" is what the control holds and
 * compares, while the italic element is only shown. The start value in `Choice` has to be one of
 * these names.
 */
const dynamics = ["pp", "p", "mf", "f", "ff"].map((name) => ({ value: name, label: <em>{name}</em> }));
/**
 * Two groups share one selection, so values must differ across groups and not only within one.
 * `Choice` starts with "metal" and the long dialog shows "clean"; renaming either here would leave
 * that select without a matching option.
 */
const sounds = [
  {
    label: "Factory",
    options: [
      { value: "clean", label: "Clean" },
      { value: "metal", label: "Modern Metal" },
      { value: "fuzz", label: "Fuzz Rock", disabled: true },
    ],
  },
  { label: "User", options: [{ value: "rehearsal", label: "Rehearsal" }] },
];

/**
 * The key serves as the label too, and `more` is spread last, so it can replace any of the
 * defaults. For example, `entry("line", { divider: true })` gives key and label "line", the
 * handler that does nothing, and the divider flag. An entry with children keeps that handler as
 * well.
 */
const entry = (key: string, more: Partial<MenuItem> = {}): MenuItem => ({
  key,
  label: key,
  onSelect: nothing,
  ...more,
});
/**
 * Covers the kinds of entry a menu can be given here: with a shortcut, disabled, active, a
 * divider, and submenus. "Techniques", "Slides", "Shift" is the deepest path, a submenu inside a
 * submenu. The shortcuts are plain text in this data; no key is bound to them here.
 */
const scoreMenu: MenuItem[] = [
  entry("Cut", { shortcut: "Ctrl+X" }),
  entry("Copy", { shortcut: "Ctrl+C" }),
  entry("Paste", { shortcut: "Ctrl+V", disabled: true }),
  entry("line", { divider: true }),
  entry("Dead Note", { shortcut: "X", active: true }),
  entry("Techniques", {
    children: [entry("Palm Mute", { shortcut: "P" }), entry("Slides", { children: [entry("Shift")] })],
  }),
  entry("Bar", { children: [entry("Insert"), entry("Delete")] }),
  entry("Bend…", { shortcut: "B" }),
];

/** Every control, alive. */
export function ControlSheet() {
  // Each inner `div` is one column, filled from top to bottom. Since the sections take no props,
  // one can move to another column by moving its element alone.
  return (
    <div className="gallery-columns">
      <div>
        <Buttons />
        <Entry />
      </div>
      <div>
        <Choice />
        <Turning />
      </div>
      <div>
        <Inspector />
        <Reordering />
        <Dialogs />
      </div>
    </div>
  );
}

/**
 * The text and icon buttons have no handlers; their looks come from class names and `disabled`, so
 * "is-on" and `aria-pressed` are set by hand and have to agree. What reacts is the first split
 * button, the note value and the context menu.
 */
function Buttons() {
  // Null means closed. The click's window coordinates are both the place of the menu and the sign
  // that it is open; a click at 0, 0 still opens it, because the object is tested and not its
  // numbers.
  const [menuAt, setMenuAt] = useState<{ x: number; y: number } | null>(null);
  return (
    <CollapsibleGroup title="Buttons and menus">
      <InspectorRow label="Text" wide>
        <button type="button" className="btn">
          Cancel
        </button>
        <button type="button" className="btn-primary">
          Save
        </button>
        <button type="button" className="btn-danger">
          Delete
        </button>
        <button type="button" className="btn-quiet">
          Import…
        </button>
        <button type="button" className="btn" disabled>
          Off
        </button>
      </InspectorRow>
      <InspectorRow label="Icon">
        <Tooltip label="Bend">
          <button type="button" className="icon-btn">
            <IconBend />
          </button>
        </Tooltip>
        <Tooltip label="Metronome">
          <button type="button" className="icon-btn is-on" aria-pressed="true">
            <IconMetronome />
          </button>
        </Tooltip>
        <Tooltip label="Play">
          <button type="button" className="icon-btn is-play">
            <IconPlay />
          </button>
        </Tooltip>
        <Tooltip label="Record">
          <button type="button" className="icon-btn" disabled>
            <IconRealtimeRecord />
          </button>
        </Tooltip>
      </InspectorRow>
      <InspectorRow label="Split">
        <Held from="slide">
          {(kind, setKind) => (
            <SplitButton
              label="Slide"
              icon={<IconSlide />}
              active={kind !== ""}
              onMainClick={() => setKind(kind ? "" : "slide")}
              options={["slide", "shift", "in", "out"].map((key) => ({
                key,
                label: key,
                active: key === kind,
                // Picking from the list sets that kind, even if it is already on; only the main
                // button clears it. The main button doesn't remember the last pick: after "shift",
                // one click clears the kind and the next sets "slide".
                onSelect: () => setKind(key),
              }))}
            />
          )}
        </Held>
        <SplitButton
          label="Vibrato"
          icon={<IconVibrato />}
          active={false}
          disabled
          onMainClick={nothing}
          options={[]}
        />
      </InspectorRow>
      <InspectorRow label="Note value">
        <Held from="quarter">{(value, set) => <NoteValueControl value={value} onChange={set} />}</Held>
      </InspectorRow>
      <InspectorRow label="Context menu">
        <button
          type="button"
          className="btn"
          onClick={({ clientX, clientY }) => setMenuAt({ x: clientX, y: clientY })}
        >
          Open
        </button>
        {menuAt && (
          <ContextMenu {...menuAt} items={scoreMenu} ariaLabel="Score" onClose={() => setMenuAt(null)} />
        )}
      </InspectorRow>
    </CollapsibleGroup>
  );
}

/**
 * Number, stepper and text entry. The fields report through `onCommit`, and each live one has its
 * own `Held`, so that changing the tempo leaves the position alone. The disabled number and the
 * chord have fixed values; the chord's is empty, which leaves room for its placeholder.
 */
function Entry() {
  // The size stepper holds a step from 1 to 4, and `format` changes only what is shown: 2 reads
  // "100 %", and the range runs from "50 %" to "200 %". What is committed is the step, not the
  // percentage. The text row's `htmlFor` must equal the field's `id`, and that id must be the only
  // one of its kind on the page, or the label points to the wrong field.
  return (
    <CollapsibleGroup title="Entry">
      <InspectorRow label="Number">
        <Held from={120}>
          {(value, set) => (
            <NumberField
              ariaLabel="Tempo"
              prefix="♩="
              width={88}
              scrub
              min={10}
              max={400}
              value={value}
              onCommit={set}
            />
          )}
        </Held>
        <Held from={50}>
          {(value, set) => (
            <NumberField
              ariaLabel="Position"
              suffix="%"
              hideStepper
              min={0}
              max={100}
              value={value}
              onCommit={set}
            />
          )}
        </Held>
        <NumberField ariaLabel="Off" disabled min={0} max={9} value={5} onCommit={nothing} />
      </InspectorRow>
      <InspectorRow label="Stepper">
        <Held from={30}>
          {(value, set) => <StepperInput ariaLabel="Minutes" min={0} max={60} value={value} onCommit={set} />}
        </Held>
        <Held from={2}>
          {(value, set) => (
            <StepperInput
              ariaLabel="Size"
              min={1}
              max={4}
              value={value}
              onCommit={set}
              format={(size) => `${size * 50} %`}
            />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="Text" htmlFor="gallery-text">
        <Held from="Riff">
          {(value, set) => (
            <TextField id="gallery-text" value={value} onCommit={set} placeholder="e.g. Riff" />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="Chord">
        <TextField ariaLabel="Chord" value="" placeholder="e.g. Am" onCommit={nothing} />
      </InspectorRow>
      <InspectorRow label="Value">
        <ValueButton ariaLabel="Signature: 4/4" value="4/4" onClick={nothing} />
        <ValueButton ariaLabel="Bend: None" value="None" isEmpty variant="field" onClick={nothing} />
      </InspectorRow>
    </CollapsibleGroup>
  );
}

/**
 * Controls that pick from a set or switch something. The live ones differ in what they report:
 * `Select`, `SegmentedControl`, `ToggleSwitch`, `Checkbox` and `PanelTabs` are given the setter
 * itself and so hand over the new value, while `IconToggle` calls `onToggle` without one, which is
 * why its handler inverts `on` itself.
 */
function Choice() {
  // The fingering starts with "none", which is not among its options, so nothing is chosen at
  // first; the hairpin's "none" is a real option that can be picked again. The check box names its
  // type in full because a type inferred from "mixed" alone would not accept the booleans that the
  // control reports. The tabs cover a badge of 0, no badge, and a count of 3 with a warning.
  return (
    <CollapsibleGroup title="Choice">
      <InspectorRow label="Select">
        <Held from="metal">
          {(value, set) => <Select ariaLabel="Sound" groups={sounds} value={value} onChange={set} />}
        </Held>
      </InspectorRow>
      <InspectorRow label="Field select">
        <Held from="none">
          {(value, set) => (
            <Select
              ariaLabel="Fingering"
              variant="field"
              placeholder="None"
              options={["Thumb", "Index", "Middle", "Ring"].map((name) => ({ value: name, label: name }))}
              value={value}
              onChange={set}
            />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="Disabled">
        <Select
          ariaLabel="Off"
          disabled
          options={[{ value: 1, label: "Live String" }]}
          value={1}
          onChange={nothing}
        />
      </InspectorRow>
      <InspectorRow label="Segmented" wide>
        <Held from="mf">
          {(value, set) => (
            <SegmentedControl
              ariaLabel="Dynamics"
              size="sm"
              options={dynamics}
              value={value}
              onChange={set}
            />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="None chosen">
        <Held from="none">
          {(value, set) => (
            <SegmentedControl
              ariaLabel="Hairpin"
              options={[
                { value: "none", label: <IconDash className="is-none" />, ariaLabel: "None" },
                { value: "louder", label: <IconCrescendo />, ariaLabel: "Crescendo" },
                { value: "softer", label: <IconDecrescendo />, ariaLabel: "Decrescendo" },
              ]}
              value={value}
              onChange={set}
            />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="Toggles">
        <IconToggleGroup ariaLabel="Techniques">
          <Held from={true}>
            {(on, set) => (
              <IconToggle label="Slap" pressed={on} onToggle={() => set(!on)}>
                <IconSlap />
              </IconToggle>
            )}
          </Held>
          <IconToggle label="Pop" pressed={false} onToggle={nothing}>
            <IconPop />
          </IconToggle>
          <IconToggle label="Tapping" pressed={false} disabled onToggle={nothing}>
            <IconTapping />
          </IconToggle>
        </IconToggleGroup>
      </InspectorRow>
      <InspectorRow label="Switch">
        <Held from={true}>{(on, set) => <ToggleSwitch label="Count-in" checked={on} onChange={set} />}</Held>
        <ToggleSwitch label="Loop" checked={false} onChange={nothing} />
        <ToggleSwitch label="Off" checked disabled onChange={nothing} />
      </InspectorRow>
      <InspectorRow label="Check box">
        <Held<boolean | "mixed"> from="mixed">
          {(checked, set) => <Checkbox ariaLabel="Barre" checked={checked} onChange={set} />}
        </Held>
        <Checkbox ariaLabel="Dead note" checked={false} onChange={nothing} />
        <Checkbox ariaLabel="Off" checked={false} disabled onChange={nothing} />
      </InspectorRow>
      <Held from="fretboard">
        {(value, set) => (
          <PanelTabs
            ariaLabel="Boards"
            compact
            tabs={[
              { id: "pedalboard", label: "Pedalboard", badge: 0 },
              { id: "fretboard", label: "Fretboard" },
              { id: "warnings", label: "Warnings", badge: 3, warn: true },
            ]}
            value={value}
            onChange={set}
          />
        )}
      </Held>
    </CollapsibleGroup>
  );
}

/**
 * Sliders and knobs over different ranges. The pan runs from -50 to 50 and is marked as centred,
 * so its zero lies in the middle and the start value of 20 to the right of it. The disabled ones
 * have fixed values between their ends, so that a partly filled state can be seen.
 */
function Turning() {
  // The frequency needs the logarithmic curve: 700 lies about 51 % of the way from 20 to 20000 on
  // such a scale, but only about 3 % on a linear one. `valueText` is rounded for reading only, and
  // the held value keeps its fraction: 0.8 on the master knob reads "80%".
  return (
    <CollapsibleGroup title="Slider and knob">
      <InspectorRow label="Slider">
        <Held from={13}>
          {(value, set) => (
            <Slider
              ariaLabel="Volume"
              min={0}
              max={16}
              step={1}
              value={value}
              onChange={set}
              readout={value}
            />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="Centred">
        <Held from={20}>
          {(value, set) => (
            <Slider ariaLabel="Pan" min={-50} max={50} step={1} center value={value} onChange={set} />
          )}
        </Held>
      </InspectorRow>
      <InspectorRow label="Disabled">
        <Slider ariaLabel="Off" min={0} max={1} value={0.6} disabled onChange={nothing} />
      </InspectorRow>
      <InspectorRow label="Knobs">
        <Held from={700}>
          {(value, set) => (
            <RotaryKnob
              ariaLabel="Frequency"
              min={20}
              max={20000}
              curve="log"
              value={value}
              valueText={`${Math.round(value)} Hz`}
              size={30}
              onChange={set}
            />
          )}
        </Held>
        <Held from={0.8}>
          {(value, set) => (
            <RotaryKnob
              ariaLabel="Master"
              min={0}
              max={1}
              value={value}
              valueText={`${Math.round(value * 100)}%`}
              size={42}
              onChange={set}
            />
          )}
        </Held>
        <RotaryKnob ariaLabel="Off" min={0} max={1} value={0.3} disabled onChange={nothing} />
      </InspectorRow>
    </CollapsibleGroup>
  );
}

/**
 * Nothing in this section keeps a value. The summary "2 changes" is written by hand and isn't
 * counted from the two items, so whoever adds or removes an item must change it too.
 */
function Inspector() {
  // The popover hands its content a `close` function, and the submit button is given just that: it
  // closes the popover and adds no tempo change to the list. The ramp's options have booleans as
  // values, so `false` is a real choice there and not a missing one. The chord row's label is tied
  // to its field by the id "gallery-chord", which must differ from the id in `Entry`.
  return (
    <CollapsibleGroup title="Inspector">
      <InspectorGroup title="Bar" />
      <InspectorList
        label="Tempo"
        summary="2 changes"
        headAction={
          <AddPopover label="Add a tempo change">
            {(close) => (
              <>
                <InspectorRow label="Tempo">
                  <NumberField ariaLabel="Tempo" min={10} max={400} value={120} onCommit={nothing} />
                </InspectorRow>
                <InspectorRow label="Ramp">
                  <Select
                    ariaLabel="Ramp"
                    options={[
                      { value: false, label: "None" },
                      { value: true, label: "Linear" },
                    ]}
                    value={false}
                    onChange={nothing}
                  />
                </InspectorRow>
                <AddPopoverSubmit onClick={close} />
              </>
            )}
          </AddPopover>
        }
      >
        <InspectorListItem
          trailing={<InspectorSquareButton kind="remove" label="Remove 120" onClick={nothing} />}
        >
          120
        </InspectorListItem>
        <InspectorListItem
          trailing={<InspectorSquareButton kind="remove" label="Remove 132" onClick={nothing} />}
        >
          132
        </InspectorListItem>
      </InspectorList>
      <InspectorRow label="Chord" htmlFor="gallery-chord" sub>
        <InspectorTextField
          id="gallery-chord"
          value="Am7"
          swatch="var(--qv-track-3)"
          swatchTitle="Green"
          onCommit={nothing}
        />
        <InspectorSquareButton kind="nav" label="Diagram" boxed onClick={nothing} />
      </InspectorRow>
    </CollapsibleGroup>
  );
}

/**
 * A list whose rows can be dragged into another order. The hook reports where a row came from and
 * where it goes, and supplies the props and indexes for drawing; the order itself is kept here.
 */
function Reordering() {
  const [names, setNames] = useState(["Lead Guitar", "Bass", "Drums"]);
  // The row is taken out first, so `to` counts in the shortened list. Moving 0 to 2 leaves Bass
  // and Drums and puts Lead Guitar after them; moving 2 to 0 gives Drums, Lead Guitar, Bass.
  // `filter` and `toSpliced` both make new arrays, so the state array isn't changed in place and
  // React sees a new one. `from` must be a valid index, since the `!` only silences the type
  // check.
  const { dragProps, dragIndex, overIndex } = useDragReorder((from, to) => {
    const rest = names.filter((_, i) => i !== from);
    setNames(rest.toSpliced(to, 0, names[from]!));
  });
  // The name is the key, so React moves a row's element along with its name instead of rewriting
  // the rows. Names therefore have to be unique. The two class additions start with a space,
  // because they are joined straight onto "list-row", and a row can have both.
  return (
    <CollapsibleGroup title="Drag reordering">
      <ul className="gallery-list">
        {names.map((name, i) => (
          <li
            key={name}
            className={`list-row${i === dragIndex ? " is-dragging" : ""}${i === overIndex ? " is-drop" : ""}`}
            {...dragProps(i)}
          >
            <IconGrip size={12} />
            {name}
          </li>
        ))}
      </ul>
    </CollapsibleGroup>
  );
}

/**
 * Each key is the text of a button and also the name under which its dialog is looked up. The
 * values are functions because every dialog needs the `close` that exists only while `Dialogs`
 * renders. They are called as plain functions and not used as components, so a hook directly
 * inside one would break React's hook order when another dialog opens.
 */
const dialogs: Record<string, (close: () => void) => ReactNode> = {
  // Save, discard and cancel all do the same here: they close the dialog.
  Unsaved: (close) => (
    <UnsavedChangesDialog documentName="Scarlet Engine" onSave={close} onDiscard={close} onCancel={close} />
  ),
  Confirm: (close) => (
    <ConfirmDialog
      title="Delete Track"
      message="Delete “Bass” and all its notes?"
      confirmLabel="Delete"
      danger
      onConfirm={close}
      onCancel={close}
    />
  ),
  // Whatever the prompt hands to `onConfirm` is dropped, because the `close` passed in takes no
  // arguments.
  Prompt: (close) => (
    <PromptDialog
      title="Save Preset"
      label="Name of the preset"
      placeholder="e.g. Rehearsal"
      onConfirm={close}
      onCancel={close}
    />
  ),
  Long: (close) => (
    <DialogShell
      title="Long Dialog"
      subtitle="Longer than the window"
      helpTopic="tuning"
      width={520}
      onClose={close}
      footer={
        <button type="button" className="btn" onClick={close}>
          Close
        </button>
      }
    >
      <Select ariaLabel="Sound" groups={sounds} value="clean" onChange={nothing} />
      {Array.from({ length: 60 }, (_, i) => (
        <p key={i}>Line {i + 1}</p>
      ))}
    </DialogShell>
  ),
};

/**
 * Draws one button for each entry of `dialogs`, in the order they are written there, so a new
 * entry needs no change here.
 */
function Dialogs() {
  // Holds the name of the open dialog, or null. One name means that at most one dialog is drawn at
  // a time, and opening another replaces it.
  const [open, setOpen] = useState<string | null>(null);
  // The dialog is built only while its name is set, so closing unmounts it, and state kept inside
  // it starts anew the next time. A name without an entry draws nothing, thanks to the optional
  // call.
  return (
    <CollapsibleGroup title="Dialogs">
      <InspectorRow label="Open" wide>
        {Object.keys(dialogs).map((name) => (
          <button key={name} type="button" className="btn" onClick={() => setOpen(name)}>
            {name}
          </button>
        ))}
      </InspectorRow>
      {open && dialogs[open]?.(() => setOpen(null))}
    </CollapsibleGroup>
  );
}
