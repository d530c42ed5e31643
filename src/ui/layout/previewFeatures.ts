import { useEffect } from "react";
import { create } from "zustand";
import { Logger } from "#core/logging/Logger.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";

/** Behaviour of layouts and tool settings that apps may turn on. */
export interface PreviewFeatures {
  readonly enableMaximizedFloatingWidget?: boolean;
  readonly enableMaximizedPanelWidget?: boolean;
  /** Gathers the actions of a widget in a menu when it has more of them than `threshold`. */
  readonly widgetActionDropdown?: { readonly threshold: number };
  /** Lets people close tabs and bring them back: all, or those with these ids. */
  readonly controlWidgetVisibility?: boolean | readonly string[];
  readonly toolSettingsLockButton?: boolean;
  /** Gives each tab a button that closes it. */
  readonly widgetTabActions?: boolean;
  /** Layouts always move the content of panels into their windows. The key is known so that nobody is warned of it. */
  readonly reparentPopoutWidgets?: boolean | readonly string[];
  readonly horizontalPanelAlignment?: boolean;
  readonly toolSettingsKeyPressCommit?: boolean;
  /** Extends the content below all panels, so that its size never changes with theirs. */
  readonly contentAlwaysMaxSize?: boolean;
}

const knownFeatures: Readonly<Record<keyof PreviewFeatures, true>> = {
  enableMaximizedFloatingWidget: true,
  enableMaximizedPanelWidget: true,
  widgetActionDropdown: true,
  controlWidgetVisibility: true,
  toolSettingsLockButton: true,
  widgetTabActions: true,
  reparentPopoutWidgets: true,
  horizontalPanelAlignment: true,
  toolSettingsKeyPressCommit: true,
  contentAlwaysMaxSize: true,
};

interface PreviewFeaturesState {
  readonly previewFeatures: PreviewFeatures;
  /** Replaces all features. */
  readonly setPreviewFeatures: (features: PreviewFeatures) => void;
}

export const usePreviewFeaturesStore = create<PreviewFeaturesState>((set) => ({
  previewFeatures: {},
  setPreviewFeatures: (features) => set({ previewFeatures: trimToKnownFeaturesOnly(features) }),
}));

export function usePreviewFeatures(): PreviewFeatures {
  return usePreviewFeaturesStore(({ previewFeatures }) => previewFeatures);
}

export interface PreviewFeaturesProviderProps {
  readonly features?: PreviewFeatures;
  readonly children?: React.ReactNode;
}

/** Turns features on for as long as it is there. */
export function PreviewFeaturesProvider({ features, children }: PreviewFeaturesProviderProps) {
  const setPreviewFeatures = usePreviewFeaturesStore((state) => state.setPreviewFeatures);
  useEffect(() => setPreviewFeatures(features ?? {}), [features, setPreviewFeatures]);
  useEffect(() => () => setPreviewFeatures({}), [setPreviewFeatures]);
  return children;
}

/** Leaves out what isn't a feature, and logs it. */
export function trimToKnownFeaturesOnly(previewFeatures: object): PreviewFeatures {
  const entries = Object.entries(previewFeatures);
  const unknownFeatures = entries.flatMap(([key]) => (Object.hasOwn(knownFeatures, key) ? [] : [key]));
  if (unknownFeatures.length > 0)
    Logger.logWarning(
      getLoggerCategory("trimToKnownFeaturesOnly"),
      'Features used in "setPreviewFeatures" are unknown or no longer in preview',
      { unknownFeatures },
    );
  return Object.fromEntries(entries.filter(([key]) => Object.hasOwn(knownFeatures, key)));
}
