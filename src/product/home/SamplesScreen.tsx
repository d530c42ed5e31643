/*
 * Shows the sample that the host brings along as the only tile of a page, with its state and,
 * where copying is possible, a menu. A click calls prepareWorkspace at once, while the opening is
 * still under way, and the function it returns runs when runOpening has resolved. The state of the
 * opening comes back through useIsOpening, which turns the fact below the name into a spinner and
 * takes the click away until it is over.
 */
import { openSample } from "#product/models/openSample.ts";
import { runOpening, useIsOpening } from "#product/models/useOpening.ts";
import { prepareWorkspace } from "#product/viewer/showWorkspace.ts";
import { SvgMore } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { SvgHere } from "./icons.tsx";
import { ModelTile } from "./ModelTile.tsx";
import { text } from "./texts.ts";
import { sampleName as name, useCopySample } from "./useCopySample.ts";
import "./home.css";

/** What comes with the host: it opens without a network, and without signing in. */
export function SamplesScreen() {
  // Falsy when there is nothing to offer, in which case the tile has no menu at all.
  const copySample = useCopySample();
  // While it is true, onOpen is undefined, so that a second click doesn't start another opening.
  const isOpening = useIsOpening();
  return (
    <section className="home-main" aria-labelledby="samples">
      <div className="home-title">
        <h2 id="samples">{text("samples.title")}</h2>
      </div>
      <p className="facts">{text("samples.hint")}</p>
      <div className="model-grid">
        <ModelTile
          id={name}
          name={name}
          description={text("samples.building")}
          picture="/images/SampleBuilding.jpg"
          status={
            <span className="fact">
              {isOpening ? <ProgressRadial size="x-small" aria-hidden /> : <SvgHere fill="var(--dxu-positive)" />}
              <span>{text(isOpening ? "status.opening" : "status.here")}</span>
            </span>
          }
          mark={
            copySample && (
              <DropdownMenu
                menuItems={[
                  <MenuItem key="copy-to-project" onClick={copySample}>
                    {text("copyToProject.action")}
                  </MenuItem>,
                ]}
              >
                <IconButton className="more" label={text("more", { name })}>
                  <SvgMore />
                </IconButton>
              </DropdownMenu>
            )
          }
          onOpen={isOpening ? undefined : () => runOpening(name, openSample).then(prepareWorkspace())}
        />
      </div>
    </section>
  );
}
