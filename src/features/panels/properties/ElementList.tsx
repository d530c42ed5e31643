/*
 * Turns instance keys into a list of buttons, sorted by label. The labels load asynchronously
 * through access; a progress bar stands above the empty list until they arrive, while the header
 * with its back button is there from the start. A click hands the whole key, not the label, to
 * onSelect, so elements of the same name stay distinct.
 */
import { useCallback } from "react";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { splitLongWords } from "#ui/kit/foundation/splitLongWords.tsx";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import { type ElementAccess, getSortedLabelInstanceKeyPairs } from "./ElementAccess.ts";
import { Header } from "./PropertyGridHeader.tsx";
import { usePropertyGridTranslation } from "./propertyGridTexts.ts";
import "./ElementList.css";

export interface ElementListProps {
  readonly access: ElementAccess;
  readonly instanceKeys: readonly InstanceKey[];
  readonly onSelect: (key: InstanceKey) => void;
  readonly onBackButtonClick: () => void;
}

/** Lets people choose one of several elements by its name. */
export function ElementList({ access, instanceKeys, onSelect, onBackButtonClick }: ElementListProps) {
  const { translate } = usePropertyGridTranslation();
  // The callback changes only with access or instanceKeys, so other renders give the hook the same
  // function and no new reason to load.
  const { value: elements } = useDebouncedAsyncValue(
    useCallback(() => getSortedLabelInstanceKeyPairs(access, instanceKeys), [access, instanceKeys]),
  );
  return (
    <div className="pg-content">
      <Header title={<h2>{translate("element-list.title")}</h2>} onBackButtonClick={onBackButtonClick} />
      {!elements && <ProgressLinear indeterminate />}
      <ul className="pg-elements">
        {elements?.map(({ label, instanceKey }) => (
          <li key={instanceKey.id}>
            <button type="button" onClick={() => onSelect(instanceKey)}>
              {splitLongWords(label)}
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}
