/*
 * Lets people pick the instance that a navigation property points to, from a list searched by the
 * backend. The context supplies the connection and a lookup from property to navigation info; a
 * hook turns that info into a ruleset, and the ruleset with the typed filter gives the search for
 * targets. Found targets become options of the combo box, whose search text becomes the next
 * filter. A choice is kept in state for display and in a ref for reading, and is committed at
 * once.
 */
import { createContext, useContext, useEffect, useMemo, useRef, useState } from "react";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { NavigationPropertyInfo } from "#features/presentation/content/classInfos.ts";
import { Key } from "#features/presentation/keys/Key.ts";
import type { ContentDataProvider } from "#features/presentation/properties/ContentDataProvider.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { ComboBox } from "#ui/kit/input/ComboBox.tsx";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { PropertyEditorProps, PropertyRecordEditorProps } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { useFieldEditor } from "#ui/property/edit/legacy/useFieldEditor.ts";
import {
  createNavigationPropertyTargetsRuleset,
  getItems,
  type NavigationPropertyTarget,
} from "./navigationTargets.ts";

export interface NavigationPropertyEditorContextProps {
  readonly varnix: VarnixConnection;
  /** Says where a property leads; nothing when it leads nowhere. */
  readonly getNavigationPropertyInfo: (property: PropertyDescription) => Promise<NavigationPropertyInfo | undefined>;
}

/** What editors of navigation properties need to find targets. */
export const NavigationPropertyEditorContext = createContext<NavigationPropertyEditorContextProps | undefined>(
  undefined,
);

/** Returns the context for the properties of a provider. */
export function useNavigationPropertyEditorContextProviderProps(
  varnix: VarnixConnection,
  dataProvider: Pick<ContentDataProvider, "getFieldByPropertyDescription">,
): NavigationPropertyEditorContextProps {
  // The lookup function is a dependency of the effect in `useNavigationPropertyTargetsRuleset`.
  // Made anew on each render, it would start that lookup again and again.
  return useMemo(
    () => ({
      varnix,
      getNavigationPropertyInfo: async (property) => {
        const field = await dataProvider.getFieldByPropertyDescription(property);
        // Only the first property of the field is asked. A missing field, or one that isn't made
        // of properties, gives `undefined`.
        return field?.isPropertiesField() ? field.properties[0].property.navigationPropertyInfo : undefined;
      },
    }),
    [varnix, dataProvider],
  );
}

/** Returns what finds the targets of a property, as soon as it is known where the property leads. */
export function useNavigationPropertyTargetsRuleset(
  getNavigationPropertyInfo: NavigationPropertyEditorContextProps["getNavigationPropertyInfo"],
  property: PropertyDescription,
): Ruleset | undefined {
  // The ruleset is kept with the property it was made for, so that an outdated one can be told
  // apart.
  const [found, setFound] = useState<{ readonly property: PropertyDescription; readonly ruleset: Ruleset }>();
  useEffect(() => {
    let isWanted = true;
    getNavigationPropertyInfo(property).then((info) => {
      if (isWanted && info) setFound({ property, ruleset: createNavigationPropertyTargetsRuleset(info) });
    }, UnexpectedErrors.handle);
    // An answer that comes after the property has changed, or after unmounting, is dropped.
    return () => {
      isWanted = false;
    };
  }, [getNavigationPropertyInfo, property]);
  // After a change from property A to B, the state still holds A's ruleset until B's answer is
  // there. The comparison hides it meanwhile. It goes by identity, so an equal but new description
  // counts as another property.
  return found?.property === property ? found.ruleset : undefined;
}

/** Lets people choose where a navigation property leads. It stands in a `NavigationPropertyEditorContext`. */
export function NavigationPropertyTargetEditor(props: PropertyEditorProps) {
  const context = useContext(NavigationPropertyEditorContext);
  // Hooks can't follow an early return, hence the inner component: it is mounted only when record
  // and context are both there.
  if (!props.propertyRecord || !context) return null;
  return <NavigationPropertyTargetEditorInner {...props} {...context} propertyRecord={props.propertyRecord} />;
}

/** The whole list is shown: the backend has searched it. */
const showAll = <Option,>(options: readonly Option[]) => options;

function NavigationPropertyTargetEditorInner({
  varnix,
  getNavigationPropertyInfo,
  ...props
}: PropertyRecordEditorProps & NavigationPropertyEditorContextProps) {
  const { propertyRecord, onCommit } = props;
  const { property, value, isReadonly, isDisabled } = propertyRecord;
  const ruleset = useNavigationPropertyTargetsRuleset(getNavigationPropertyInfo, property);
  const [filter, setFilter] = useState("");
  // Read from the record at the first render only; from then on `choose` alone changes it.
  const [chosen, setChosen] = useState(() => getTarget(value));
  // State changes show up only in the next render, whereas a ref can be read right after a choice.
  const latest = useRef<PropertyValue>(value);
  const field = useFieldEditor<HTMLDivElement>(props, () => latest.current);

  // There is no search until the ruleset is known. After that the function stays the same between
  // renders unless connection, ruleset or filter changes.
  const findTargets = useMemo(() => ruleset && (() => getItems(varnix, ruleset, filter)), [varnix, ruleset, filter]);
  const { value: targets } = useDebouncedAsyncValue(findTargets);
  const options = useMemo(() => {
    // The chosen one gives the field its text, also when it isn't among the first.
    const isAdded = chosen && filter === "" && !targets?.some(({ key }) => key.id === chosen.key.id);
    // With 0x9 chosen and 0x1 and 0x2 found, the options are 0x9, 0x1, 0x2; with 0x2 chosen they
    // are just the two found. Once people type a filter, only what was found is listed.
    const all = [...(isAdded ? [chosen] : []), ...(targets ?? [])];
    return all.map((target) => ({ value: target.key.id, label: target.label, target }));
  }, [targets, chosen, filter]);

  const choose = (id: string) => {
    const target = options.find((option) => option.value === id)?.target;
    // An id that is no longer among the options changes nothing.
    if (!target) return;
    setChosen(target);
    // The record itself stays as it was; the new value reaches the owner through `onCommit`.
    latest.current = { valueFormat: PropertyValueFormat.Primitive, value: target.key, displayValue: target.label };
    onCommit?.({ propertyRecord, newValue: latest.current });
  };
  return (
    <div ref={field} className={props.className} style={props.style}>
      <ComboBox
        options={options}
        value={chosen?.key.id ?? null}
        onChange={choose}
        onSearch={setFilter}
        filterFunction={showAll}
        inputProps={{ id: property.name, "aria-label": property.displayLabel, disabled: isReadonly || isDisabled }}
      />
    </div>
  );
}

/**
 * Gives nothing for a value that holds no instance key, so the field starts without a choice.
 */
function getTarget(value: PropertyValue): NavigationPropertyTarget | undefined {
  if (!isPrimitiveValue(value) || !Key.isInstanceKey(value.value)) return undefined;
  return { key: value.value, label: value.displayValue ?? "" };
}
