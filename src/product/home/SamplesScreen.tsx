import { sampleModelName } from "#common/host/sampleModelName.ts";
import { openSample } from "#product/models/openSample.ts";
import { runOpening } from "#product/models/useOpening.ts";
import { showWorkspace } from "#product/viewer/showWorkspace.ts";
import { SvgHere } from "./icons.tsx";
import { ModelTile } from "./ModelTile.tsx";
import { text } from "./texts.ts";
import "./home.css";

const name = sampleModelName.replace(/\.\w+$/, "");

/** What comes with the host: it opens without a network, and without signing in. */
export function SamplesScreen() {
  return (
    <section className="home-main" aria-labelledby="samples">
      <div className="home-title">
        <h2 id="samples">{text("samples.title")}</h2>
      </div>
      <p className="facts">{text("samples.hint")}</p>
      <div className="model-grid">
        <ModelTile
          name={name}
          description={text("samples.building")}
          picture="/images/SampleBuilding.jpg"
          status={
            <span className="fact">
              <SvgHere fill="var(--dxu-positive)" />
              <span>{text("status.here")}</span>
            </span>
          }
          onOpen={() => runOpening(name, openSample).then(showWorkspace)}
        />
      </div>
    </section>
  );
}
