/*
 * Keeps up to three sets of GPU resources from plan to plan: the colours of a theme, those of an
 * analysis, and contour lines. Each getter returns undefined when the plan doesn't ask for its
 * kind; otherwise it compares display settings, rebuilds on a difference and moves the result to
 * the camera. What a getter returns still belongs to this object.
 */
import { ThematicDisplay } from "#common/display/ThematicDisplay.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { RenderPlan } from "#frontend/render/RenderPlan.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { Camera } from "./Camera.ts";
import { ContourLines } from "./ContourLines.ts";
import { ThematicColors } from "./ThematicColors.ts";

/** The colours and lines that plans lay over surfaces. They are made again only when a plan asks for others. */
export class PlanColors implements IDisposable {
  private readonly context: GlContext;
  private thematic: ThematicColors | undefined;
  private analysis: ThematicColors | undefined;
  private contours: ContourLines | undefined;

  constructor(context: GlContext) {
    this.context = context;
  }

  getThematic({ thematic, viewFlags, is3d }: RenderPlan, camera: Camera): ThematicColors | undefined {
    // A plan without a theme leaves the earlier colours in place, so they serve again when an
    // equal theme comes back.
    if (!thematic || !viewFlags.thematicDisplay || !is3d) return undefined;
    this.thematic = this.findColors(this.thematic, thematic, camera);
    return this.thematic;
  }

  /** Returns the colours of the values that an analysis has for each point. */
  getAnalysis({ analysisStyle }: RenderPlan, camera: Camera): ThematicColors | undefined {
    if (!analysisStyle?.scalar) return undefined;
    const { range, thematicSettings: gradientSettings } = analysisStyle.scalar;
    // The analysis settings take the form of a theme, so both kinds share one comparison and one
    // class.
    const display = ThematicDisplay.fromJSON({ range: range.toJSON(), gradientSettings: gradientSettings.toJSON() });
    this.analysis = this.findColors(this.analysis, display, camera);
    return this.analysis;
  }

  /**
   * Disposes the known colours if the display differs, so the caller must store the result in the
   * field that they came from.
   */
  private findColors(known: ThematicColors | undefined, display: ThematicDisplay, camera: Camera): ThematicColors {
    const isSame = known?.display.equals(display) === true;
    if (!isSame) known?.dispose();
    const colors = isSame ? known : new ThematicColors(this.context, display);
    colors.update(camera);
    return colors;
  }

  getContours({ contours, contourBase, is3d }: RenderPlan, camera: Camera): ContourLines | undefined {
    if (!contours?.displayContours || !is3d) return undefined;
    // With nothing made yet the comparison gives undefined, so this also builds the first lines.
    if (!this.contours?.display.equals(contours)) {
      this.contours?.dispose();
      this.contours = new ContourLines(this.context, contours);
    }
    this.contours.update(camera, contourBase);
    return this.contours;
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    if (this.thematic) statistics.addThematicTexture(this.thematic.gradient.bytesUsed);
  }

  dispose(): void {
    this.thematic?.dispose();
    this.analysis?.dispose();
    this.contours?.dispose();
  }
}
