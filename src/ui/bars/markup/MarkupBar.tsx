/*
 * Draws the bar for marking up a view: tools, colours, widths, undo and redo, and the button that
 * finishes. A choice of colour or width goes into the shared MarkupApp.props.active and into the
 * elements that are selected. The pressed tool and the names of the steps come back through the
 * hooks of useMarkup.ts, so they follow changes made outside the bar too. Finishing stops the
 * markup first; the data this yields goes to a result dialog, which can start the same drawing
 * again.
 */
import { type CSSProperties, type PropsWithChildren, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { Markup } from "#frontend/markup/Markup.ts";
import { MarkupApp, markupTools } from "#frontend/markup/MarkupApp.ts";
import { EditTextTool } from "#frontend/markup/tools/EditTextTool.ts";
import { PlaceTextTool } from "#frontend/markup/tools/PlaceTextTool.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { SvgCheckmark, SvgMarkup, SvgRedo, SvgUndo } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { takesFocus } from "#ui/kit/overlay/keepFocus.ts";
import { MarkupResultDialog } from "./MarkupResultDialog.tsx";
import { useMarkupTranslation } from "./markupTexts.ts";
import { OpenDrawingButton } from "./OpenDrawingButton.tsx";
import { useActiveToolId, useMarkupSteps } from "./useMarkup.ts";
import "./MarkupBar.css";

/**
 * The keys choose the translated label, such as colors.red; the values are written into the
 * drawing and compared with the active colour. A new key needs a text as well.
 */
const colors = { red: "#d8342a", orange: "#f0941f", green: "#2a9159", blue: "#2f78b8", black: "#14283d" } as const;
/**
 * Each number serves twice: thin gives the drawn elements a stroke-width of 2 and its button a
 * --width of 2px.
 */
const widths = { thin: 2, medium: 4, thick: 6 } as const;

/** Stands in place of the tool settings while people mark up a view. */
export function MarkupBar({ markup }: { readonly markup: Markup }) {
  const { translate } = useMarkupTranslation();
  return (
    <section {...takesFocus} className="uifw-markup-bar" aria-label={translate("title")}>
      <span className="uifw-tool-name">
        <SvgMarkup />
        {translate("title")}
      </span>
      <DrawingTools />
      <Colors markup={markup} />
      <Widths markup={markup} />
      <Steps markup={markup} />
      <Button
        styleType="high-visibility"
        startIcon={<SvgCheckmark />}
        onClick={() => finish(markup).catch(UnexpectedErrors.handle)}
      >
        {translate("done")}
      </Button>
    </section>
  );
}

/** Shows what people have drawn, for them to take along. */
async function finish(markup: Markup): Promise<void> {
  // The stop has to come first, since it hands over the data that the dialog shows and that going
  // on needs.
  const data = await MarkupApp.stop();
  // With nothing drawn, the markup just ends and no dialog appears.
  if (markup.isEmpty) return;
  // A fixed id lets both callbacks below close the dialog without waiting for what open returns.
  const id = "uifw:markup-result";
  // Empty parts of the name are filtered out below: "Plan" and "A1" become "Plan, A1", while
  // "Plan" alone stays "Plan", without a stray comma.
  const { varnix, code } = markup.vp.view;
  modalDialogs.open(
    <MarkupResultDialog
      data={data}
      name={[varnix.name, code.value].filter(Boolean).join(", ")}
      onClose={() => modalDialogs.closeById(id)}
      onGoOn={() => {
        // Closes without the question about losing the drawing, because the drawing goes on.
        modalDialogs.closeById(id);
        // The image comes after the spread, so the one kept by the markup wins over an image in
        // data.
        MarkupApp.start(markup.vp, { ...data, image: markup.image }).catch(UnexpectedErrors.handle);
      }}
    />,
    id,
  );
}

/**
 * A click only runs the tool. Which button looks pressed depends on the tool that is active
 * afterwards, so a tool that doesn't start never looks pressed.
 */
function DrawingTools() {
  const { translate } = useMarkupTranslation();
  const activeToolId = useActiveToolId();
  // Placed texts are typed with another tool.
  const shownToolId = activeToolId === EditTextTool.toolId ? PlaceTextTool.toolId : activeToolId;
  return (
    <Group role="toolbar" label={translate("drawing")}>
      {markupTools.map(({ toolId, iconSpec, flyover }) => (
        <IconButton
          key={toolId}
          styleType="borderless"
          label={flyover}
          aria-pressed={toolId === shownToolId}
          onClick={() => VarnixApp.tools.run(toolId).catch(UnexpectedErrors.handle)}
        >
          <SpecIcon iconSpec={iconSpec} />
        </IconButton>
      ))}
    </Group>
  );
}

function Colors({ markup }: { readonly markup: Markup }) {
  const { translate } = useMarkupTranslation();
  // This object is shared and changed in place, which React doesn't notice; the state below is
  // what makes the bar draw itself again.
  const { active } = MarkupApp.props;
  // Read on the first render only. If the active colour is none of the five values, no button is
  // checked.
  const [chosen, setChosen] = useState(active.color);
  // Three things must stay in step here: the mark in the bar, the active colour, and the elements
  // that are selected now.
  const choose = (color: string) => {
    setChosen(color);
    active.color = color;
    // SVG letters are painted by their fill, other shapes here by their outline. Red gives a
    // selected text the fill #d8342a and a selected rectangle the stroke #d8342a.
    markup.styleSelected((element) => (element instanceof SVGTextElement ? { fill: color } : { stroke: color }));
  };
  return (
    <Group role="radiogroup" label={translate("color")}>
      {(Object.keys(colors) as (keyof typeof colors)[]).map((name) => (
        <Choice
          key={name}
          className="uifw-markup-color"
          label={translate(`colors.${name}`)}
          isChosen={colors[name] === chosen}
          style={{ "--color": colors[name] }}
          onChoose={() => choose(colors[name])}
        />
      ))}
    </Group>
  );
}

function Widths({ markup }: { readonly markup: Markup }) {
  const { translate } = useMarkupTranslation();
  const { active } = MarkupApp.props;
  // Compared strictly with the numbers in widths: 4 checks medium, 3 would check nothing.
  const [chosen, setChosen] = useState(active.strokeWidth);
  const choose = (width: number) => {
    setChosen(width);
    active.strokeWidth = width;
    // Texts get an empty set of styles, as a wider stroke would only thicken the outline of their
    // letters.
    markup.styleSelected((element) => (element instanceof SVGTextElement ? {} : { "stroke-width": width }));
  };
  return (
    <Group role="radiogroup" label={translate("width")}>
      {(Object.keys(widths) as (keyof typeof widths)[]).map((name) => (
        <Choice
          key={name}
          className="uifw-markup-width"
          label={translate(`widths.${name}`)}
          isChosen={widths[name] === chosen}
          style={{ "--width": `${widths[name]}px` }}
          onChoose={() => choose(widths[name])}
        />
      ))}
    </Group>
  );
}

function Steps({ markup }: { readonly markup: Markup }) {
  const { translate } = useMarkupTranslation();
  // A missing name means that there is no such step. It disables the button and also selects the
  // plain label, without the name of an action.
  const { undoName, redoName } = useMarkupSteps(markup);
  const { toolAdmin } = VarnixApp;
  // The button for opening a file needs an empty drawing and no steps either way. After a
  // rectangle is drawn and undone, the drawing is empty, but the step to redo keeps the button
  // hidden.
  return (
    <Group role="toolbar" label={translate("steps")}>
      <IconButton
        styleType="borderless"
        label={undoName === undefined ? translate("undo") : translate("undoAction", { action: undoName })}
        disabled={undoName === undefined}
        onClick={() => toolAdmin.doUndoOperation().catch(UnexpectedErrors.handle)}
      >
        <SvgUndo />
      </IconButton>
      <IconButton
        styleType="borderless"
        label={redoName === undefined ? translate("redo") : translate("redoAction", { action: redoName })}
        disabled={redoName === undefined}
        onClick={() => toolAdmin.doRedoOperation().catch(UnexpectedErrors.handle)}
      >
        <SvgRedo />
      </IconButton>
      {/* Nothing that was drawn gets lost. */}
      {markup.isEmpty && undoName === undefined && redoName === undefined && <OpenDrawingButton viewport={markup.vp} />}
    </Group>
  );
}

interface GroupProps extends PropsWithChildren {
  /**
   * A radiogroup expects children with the role radio, which Choice provides; a toolbar holds
   * ordinary buttons.
   */
  readonly role: "toolbar" | "radiogroup";
  readonly label: string;
}

/** Controls with one tab stop. */
function Group({ role, label, children }: GroupProps) {
  // The hook gets the ref rather than the element, since the div doesn't exist yet during the
  // first render.
  const element = useRef<HTMLDivElement>(null);
  const attributes = { role, "aria-label": label, onKeyDown: useRovingFocus(element) };
  return (
    <div ref={element} className="uifw-markup-group" {...attributes}>
      {children}
    </div>
  );
}

interface ChoiceProps {
  readonly className: string;
  readonly label: string;
  readonly isChosen: boolean;
  /**
   * Only custom CSS properties fit this type. CSSProperties doesn't know them, hence the cast in
   * Choice.
   */
  readonly style: Readonly<Record<`--${string}`, string>>;
  readonly onChoose: () => void;
}

/**
 * Keeps no state: the parent decides what is checked. A click on the checked choice still calls
 * onChoose, which styles elements that were selected since.
 */
function Choice({ className, label, isChosen, style, onChoose }: ChoiceProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: an input can't be drawn like this
    <button
      type="button"
      role="radio"
      className={className}
      aria-checked={isChosen}
      aria-label={label}
      title={label}
      style={style as CSSProperties}
      onClick={onChoose}
    />
  );
}
