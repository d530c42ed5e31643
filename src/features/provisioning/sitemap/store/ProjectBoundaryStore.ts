import type { ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { KeptValues } from "./KeptValues.ts";
import type { SiteArchive } from "./SiteArchive.ts";
import type { BoundaryState, SiteMapStore } from "./SiteMapState.ts";

export interface ProjectBoundaryStoreProps {
  readonly store: SiteMapStore;
  readonly archive: SiteArchive;
  readonly kept: KeptValues;
  readonly daxelId: string;
  readonly isOnline: () => boolean;
  /** Ends all requests with the map. */
  readonly signal: AbortSignal;
}

const unsavedName = "unsavedBoundary";

/** Reads and saves the boundary of a map's project. What can't be sent yet waits on this computer. */
export class ProjectBoundaryStore {
  private readonly props: ProjectBoundaryStoreProps;

  constructor(props: ProjectBoundaryStoreProps) {
    this.props = props;
  }

  async fetchProjectBoundary(): Promise<void> {
    const { archive, daxelId, kept, signal } = this.props;
    const unsaved = kept.read<ProjectBoundaryDto>(unsavedName);
    if (unsaved) {
      this.set({ data: unsaved, isLoading: false, isInitialized: true, isUnsaved: true, error: undefined });
      return;
    }
    this.set({ isLoading: true });
    try {
      const data = await archive.getBoundary(daxelId, signal);
      this.set({ data, isLoading: false, isInitialized: true, isUnsaved: false, error: undefined });
    } catch (error) {
      const message = CorvaneError.getErrorMessage(error);
      // Without an answer nobody knows whether there is one.
      const isInitialized = !(error instanceof TypeError);
      this.set({ data: undefined, isLoading: false, isInitialized, error: message });
    }
  }

  /** Makes a drawn boundary that of the project. Rejects when the service refuses it. */
  async setSelectedProjectBoundary(boundary: ProjectBoundaryDto): Promise<void> {
    const { archive, daxelId, isOnline, kept } = this.props;
    if (isOnline()) {
      const data = await archive.saveBoundary(daxelId, boundary);
      kept.save(unsavedName, undefined);
      this.set({ data, isInitialized: true, isUnsaved: false, error: undefined });
    } else {
      kept.save(unsavedName, boundary);
      this.set({ data: boundary, isInitialized: true, isUnsaved: true, error: undefined });
    }
  }

  /** Call this when the network is back. A boundary that is refused stays here, with the reason. */
  async saveWaiting(): Promise<void> {
    const waiting = this.props.kept.read<ProjectBoundaryDto>(unsavedName);
    if (!waiting) return;
    try {
      await this.setSelectedProjectBoundary(waiting);
    } catch (error) {
      this.set({ error: CorvaneError.getErrorMessage(error) });
    }
  }

  private set(change: Partial<BoundaryState>): void {
    const { signal, store } = this.props;
    if (!signal.aborted) store.setState(({ boundary }) => ({ boundary: { ...boundary, ...change } }));
  }
}
