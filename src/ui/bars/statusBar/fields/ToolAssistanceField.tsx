/*
 * Shows the main instruction of the active tool in the status bar, and its further instructions in
 * a dialog. The instructions come from the app's notifications through a subscription; the field
 * hands the main one to the prompt at the cursor as well. The dialog finds out which pointing
 * devices there are, and filters each section by that and by the chosen tab before it draws the
 * lines.
 */
import { useState, useSyncExternalStore } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ToolAssistanceInstruction, ToolAssistanceInstructions } from "#frontend/services/ToolAssistance.ts";
import { StatusBarDialog, StatusBarIndicator } from "#ui/bars/statusBar/StatusBarField.tsx";
import { useMediaQuery } from "#ui/kit/foundation/useMediaQuery.ts";
import { SvgInfo } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { getDisplayableInstructions } from "./displayableInstructions.ts";
import { instructionIcons } from "./fieldIcons.tsx";
import { useCursorPrompt } from "./useCursorPrompt.tsx";
import "./ToolAssistanceField.css";

const subscribe = (onChange: () => void) =>
  VarnixApp.initialized ? VarnixApp.notifications.onToolAssistanceChanged.addListener(onChange) : () => {};
/**
 * Notifications are read only once the app is initialized; until then there is no assistance, and
 * the field shows its icon without words.
 */
const getAssistance = () => (VarnixApp.initialized ? VarnixApp.notifications.toolAssistance : undefined);

/** Says what the active tool expects, for a moment also at the pointer. A click lists what else can be done in the tool. */
export function ToolAssistanceField() {
  const assistance = useSyncExternalStore(subscribe, getAssistance);
  useCursorPrompt(assistance?.mainInstruction);
  // Sections without instructions don't count, so a tool that has only such sections gets no
  // popup.
  const hasMore = assistance?.sections?.some(({ instructions }) => instructions.length > 0);
  return (
    <StatusBarIndicator
      className="uifw-tool-assistance"
      popup={assistance && hasMore && <ToolAssistanceDialog assistance={assistance} />}
    >
      <SvgInfo />
      <span className="uifw-prompt">{assistance?.mainInstruction.text}</span>
    </StatusBarIndicator>
  );
}

/** The instructions of the active tool, for what people have in their hands. */
function ToolAssistanceDialog({ assistance }: { readonly assistance: ToolAssistanceInstructions }) {
  const { translate } = useTranslation();
  // The queries ask for any pointer, not just the main one, so a laptop with a touch screen can
  // match both. While the hook has no answer, a mouse without touch is assumed.
  const hasMouse = useMediaQuery("(any-pointer: fine)") ?? true;
  const hasTouch = useMediaQuery("(any-pointer: coarse)") ?? false;
  // The number is the place of the name in the list of tabs below, and the filter reads it the
  // same way: 0 for the mouse, 1 for touch. Reordering the names would swap the two.
  const [selectedTab, selectTab] = useState(0);
  // With a single kind of device there is nothing to choose, and the filter then ignores the
  // selected tab.
  const showTabs = hasMouse && hasTouch;
  const filter = { showMouseInstructions: hasMouse, showTouchInstructions: hasTouch, showTabs, selectedTab };
  const { mainInstruction, sections = [] } = assistance;
  return (
    <StatusBarDialog title={mainInstruction.text} className="uifw-tool-assistance-dialog">
      {showTabs && (
        <ButtonGroup>
          {(["mouse", "touch"] as const).map((name, index) => (
            <Button key={name} size="small" aria-pressed={selectedTab === index} onClick={() => selectTab(index)}>
              {translate(`toolAssistance.${name}`)}
            </Button>
          ))}
        </ButtonGroup>
      )}
      {sections.map((section, index) => {
        // Filtered before anything is drawn, so that a section with nothing left shows no lone
        // heading.
        const instructions = getDisplayableInstructions(section, filter);
        return (
          instructions.length > 0 && (
            // biome-ignore lint/suspicious/noArrayIndexKey: a section has no other name
            <div key={index}>
              {section.label && <h3>{section.label}</h3>}
              <ul>
                {instructions.map((instruction) => (
                  <InstructionLine key={`${instruction.modifierKey} ${instruction.text}`} {...instruction} />
                ))}
              </ul>
            </div>
          )
        );
      })}
    </StatusBarDialog>
  );
}

function InstructionLine({ image, text, isNew, modifierKey }: ToolAssistanceInstruction) {
  // A number picks one of the drawn icons. Text, or a number without an icon, goes to SpecIcon as
  // a string.
  const Picture = typeof image === "number" ? instructionIcons[image] : undefined;
  // False becomes undefined, so that React leaves the attribute out. It would write
  // data-new="false" otherwise, which a style for [data-new] matches too.
  return (
    <li data-new={isNew || undefined}>
      <span className="uifw-instruction-image">
        {modifierKey && <kbd>{modifierKey}</kbd>}
        {Picture ? <Picture /> : <SpecIcon iconSpec={String(image)} />}
      </span>
      {text}
    </li>
  );
}
