/*
 * Renders a status bar indicator for 3D views, which opens a dialog for changing how the view
 * looks. The dialog gets the current state, and the functions that change it, from useViewDisplay
 * and hands the same object to the footer about the sky. Clicks go through those functions to the
 * viewport; the hook listens to the viewport and renders the dialog again, so the components here
 * keep no copy of the state.
 */
import { useSyncExternalStore } from "react";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { StatusBarDialog, StatusBarIndicator } from "#ui/bars/statusBar/StatusBarField.tsx";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { SvgSun } from "#ui/kit/icons/icons.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { RenderModePicture } from "./RenderModePicture.tsx";
import { displayStyleFieldArray } from "./renderModes.ts";
import { useViewDisplay, type ViewDisplay } from "./useViewDisplay.ts";
import { useViewDisplayTranslation } from "./viewDisplayTexts.ts";
import { ViewFlagNames } from "./viewFlagNames.ts";
import "./ViewDisplayWidget.css";

export interface ViewDisplayWidgetProps {
  readonly className?: string;
}

/** Opens the looks that the active 3D view can have. */
export function ViewDisplayWidget({ className }: ViewDisplayWidgetProps) {
  const viewport = useActiveViewport();
  // The snapshot is a boolean, or undefined without a viewport, so a change from one 3D view to
  // another causes no render through this store. React expects an unsubscribe function in any
  // case, hence the empty one.
  const is3d = useSyncExternalStore(
    (onChange) => viewport?.onChangeView.addListener(onChange) ?? (() => {}),
    () => viewport?.view.is3d(),
  );
  const { translate } = useViewDisplayTranslation();
  // Stands after the hooks, which must run in the same order on each render. A missing viewport
  // hides the indicator just as a 2D view does.
  if (!is3d) return null;
  return (
    <StatusBarIndicator className={className} popup={<ViewDisplayDialog />}>
      <SvgSun />
      {translate("title")}
    </StatusBarIndicator>
  );
}

function ViewDisplayDialog() {
  const display = useViewDisplay(useActiveViewport());
  const { translate } = useViewDisplayTranslation();
  return (
    <StatusBarDialog title={translate("title")} className="vd-dialog">
      <div className="vdCards" role="radiogroup" aria-label={translate("looks")}>
        {displayStyleFieldArray.map(({ name }) => (
          // biome-ignore lint/a11y/useSemanticElements: an input can't hold a picture
          <button
            key={name}
            type="button"
            role="radio"
            aria-checked={name === display.renderMode}
            className={joinClasses("vdCard", name === display.renderMode && "active")}
            onClick={() => display.applyRenderMode(name)}
          >
            <RenderModePicture mode={name} />
            <hr />
            <span className="vdLabel">{translate(`modes.${name}`)}</span>
          </button>
        ))}
      </div>
      <div className="vdFlags">
        {Object.values(ViewFlagNames).map((name) => (
          <ToggleSwitch
            key={name}
            size="small"
            label={translate(`flags.${name}`)}
            checked={display.isOn(name)}
            onChange={() => display.toggle(name)}
          />
        ))}
      </div>
      <Sky display={display} />
    </StatusBarDialog>
  );
}

/** Shows what is above the view: the colours of the sky, and the time that the shadows belong to. */
function Sky({ display: { skyBox, sunTime, isOn } }: { readonly display: ViewDisplay }) {
  const { translate } = useViewDisplayTranslation();
  // With the sky off, the footer still shows if shadows are on and a sun time is known.
  if (!isOn(ViewFlagNames.Skybox) && !(sunTime && isOn(ViewFlagNames.Shadows))) return null;
  // Ordered from top to bottom. The gradient places the second and third colour both at 50%, which
  // gives a sharp horizon.
  const colors = [skyBox?.zenithColor, skyBox?.skyColor, skyBox?.groundColor, skyBox?.nadirColor].map((color) =>
    ColorDef.fromJSON(color).toHexString(),
  );
  // Without "as const" the styles would widen to string, which the options of DateTimeFormat don't
  // accept.
  const format = { dateStyle: "medium", timeStyle: "short" } as const;
  const time = sunTime && new Intl.DateTimeFormat(getTextLocale(), format).format(sunTime);
  return (
    <footer className="vdSky">
      <span style={{ background: `linear-gradient(${colors[0]}, ${colors[1]} 50%, ${colors[2]} 50%, ${colors[3]})` }} />
      {time ? translate("sun", { time }) : translate("flags.skybox")}
    </footer>
  );
}
