import { FrameSamples } from "./FrameSamples.tsx";
import { InputSamples } from "./InputSamples.tsx";
import { LibrarySamples } from "./LibrarySamples.tsx";
import { OverlaySamples } from "./OverlaySamples.tsx";
import "./Gallery.css";

/** Every control of the kit, in all its forms: to see what a change does to the look. */
export function Gallery() {
  return (
    <main className="gallery">
      <h1>Controls</h1>
      <OverlaySamples />
      <InputSamples />
      <FrameSamples />
      <LibrarySamples />
    </main>
  );
}
