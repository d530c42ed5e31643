import { createContext, useContext, useEffect, useState } from "react";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import type { SettingsTabEntry } from "#ui/kit/foundation/SettingsManager.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./SettingsSearch.css";

interface SettingsSearch {
  /** In lower case. All of them must be there. */
  readonly words: readonly string[];
  readonly tabLabel: string;
  readonly setCount: (change: (count: number) => number) => void;
}

/** Absent where all settings show. */
const SettingsSearchContext = createContext<SettingsSearch | undefined>(undefined);

/** Returns whether a setting shows, which has these texts. While people look for something, only what they typed does. */
export function useIsSettingFound(texts: readonly unknown[]): boolean {
  const search = useContext(SettingsSearchContext);
  const setCount = search?.setCount;
  const text = [search?.tabLabel, ...texts.filter((part) => typeof part === "string")].join("\n").toLocaleLowerCase();
  const isFound = !search || search.words.every((word) => text.includes(word));
  useEffect(() => {
    if (!isFound || !setCount) return;
    setCount((count) => count + 1);
    return () => setCount((count) => count - 1);
  }, [isFound, setCount]);
  return isFound;
}

export interface SettingsSearchResultsProps {
  readonly tabs: readonly SettingsTabEntry[];
  /** What people typed. */
  readonly query: string;
}

/** The settings of all tabs that have each word of the query in their texts. */
export function SettingsSearchResults({ tabs, query }: SettingsSearchResultsProps) {
  const { translate } = useTranslation();
  const [count, setCount] = useState(0);
  const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean);
  const pages = tabs.filter(({ isDisabled }) => isDisabled !== true);
  const isAskedByPage = pages.some(({ pageWillHandleCloseRequest }) => pageWillHandleCloseRequest);
  useEffect(
    () =>
      UiFramework.settingsManager.onProcessSettingsContainerClose.addListener(({ closeFunc, closeFuncArgs }) => {
        if (!isAskedByPage) closeFunc(closeFuncArgs);
      }),
    [isAskedByPage],
  );
  return (
    <div className="uifw-settings-results">
      <p role="status">{count === 0 ? translate("listPicker.empty") : translate("settings.found", { count })}</p>
      {pages.map(({ tabId, label, page }) => (
        <SettingsSearchContext key={tabId} value={{ words, tabLabel: label, setCount }}>
          <section aria-label={label}>
            <h2>{label}</h2>
            {page}
          </section>
        </SettingsSearchContext>
      ))}
    </div>
  );
}
