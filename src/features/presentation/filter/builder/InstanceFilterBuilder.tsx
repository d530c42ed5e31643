/*
 * Draws the filter editor: a choice of classes on top, and the rule builder below it. It holds no
 * filter state itself; classes, rules and actions come in as props, and changes go out through
 * callbacks. The rule builder creates the value editors deep inside, where the connection,
 * descriptor and chosen classes can't be handed down as props. They travel through a context
 * instead, and `RuleValue` joins them with the props of its own rule.
 */
import { createContext, useContext, useMemo } from "react";
import { assert } from "#core/assert.ts";
import { SchemaMetadataContextProvider } from "#features/presentation/editors/SchemaMetadataContext.tsx";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Select } from "#ui/kit/input/Select.tsx";
import type { PropertyFilterBuilderRuleValueProps } from "#ui/property/filter/contexts.ts";
import {
  PropertyFilterBuilderRenderer,
  type PropertyFilterBuilderRendererProps,
} from "#ui/property/filter/PropertyFilterBuilderRenderer.tsx";
import { useDelayed } from "#ui/property/quantity/useDelayed.ts";
import { VarnixConnectionContext } from "#ui/property/quantity/VarnixConnectionContext.ts";
import { PresentationFilterBuilderValueRenderer } from "./PresentationFilterBuilderValueRenderer.tsx";
import type { UniquePropertyValuesSelectorProps } from "./UniquePropertyValuesSelector.tsx";
import type { PresentationInstanceFilteringProps } from "./usePresentationInstanceFilteringProps.tsx";
import "./PresentationInstanceFilterBuilder.css";

export interface InstanceFilterBuilderProps
  extends PresentationInstanceFilteringProps,
    Pick<PropertyFilterBuilderRendererProps, "rootGroup" | "actions">,
    Pick<UniquePropertyValuesSelectorProps, "varnix" | "descriptor" | "descriptorInputKeys"> {}

/** The kinds of things to choose from, above the rules. */
export function InstanceFilterBuilder({
  classes,
  selectedClasses,
  onSelectedClassesChanged,
  isDisabled,
  varnix,
  descriptor,
  descriptorInputKeys,
  ...builder
}: InstanceFilterBuilderProps) {
  const { translate } = usePresentationTranslation();
  // What takes only a moment doesn't take the focus from the rules.
  const isShownDisabled = useDelayed({ initial: false, current: isDisabled });
  // Memoized because a context compares its value by identity: a fresh object in each render would
  // render every value editor again, even when none of the four parts had changed.
  const source = useMemo(
    () => ({ varnix, descriptor, descriptorInputKeys, selectedClasses }),
    [varnix, descriptor, descriptorInputKeys, selectedClasses],
  );
  // The select reports one id and whether it was added or removed, while the callback expects the
  // complete new list. With "a" and "b" selected, removing "a" reports only "b"; adding "c"
  // reports all three.
  const selectedIds = selectedClasses.map(({ id }) => id);
  return (
    <div className="presentation-instance-filter">
      {classes.length > 1 && (
        <Select
          multiple
          size="small"
          className="presentation-instance-filter-classes"
          aria-label={translate("instance-filter-builder.classes")}
          placeholder={translate("instance-filter-builder.all-classes")}
          disabled={isShownDisabled}
          options={classes.map(({ id, label }) => ({ value: id, label }))}
          value={selectedIds}
          onChange={(id, event) =>
            onSelectedClassesChanged(
              event === "added" ? [...selectedIds, id] : selectedIds.filter((other) => other !== id),
            )
          }
        />
      )}
      <VarnixConnectionContext value={varnix}>
        <SchemaMetadataContextProvider varnix={varnix} schemaContextProvider={getSchemaContext}>
          <ValuesSourceContext value={source}>
            <PropertyFilterBuilderRenderer {...builder} isDisabled={isShownDisabled} ruleValueRenderer={RuleValue} />
          </ValuesSourceContext>
        </SchemaMetadataContextProvider>
      </VarnixConnectionContext>
    </div>
  );
}

/**
 * Kept outside the component so that the provider gets the same function in every render.
 */
const getSchemaContext = ({ schemaContext }: VarnixConnection) => schemaContext;

type ValuesSource = Omit<UniquePropertyValuesSelectorProps, keyof PropertyFilterBuilderRuleValueProps>;

/** Where the values come from that rules can compare with. */
const ValuesSourceContext = createContext<ValuesSource | undefined>(undefined);

/**
 * Declared at module level so that its identity is stable. A component created inside the builder
 * would be a new type in each render, and React would mount the editor anew, losing its state and
 * focus.
 */
function RuleValue(props: PropertyFilterBuilderRuleValueProps) {
  const source = useContext(ValuesSourceContext);
  // The context has no usable default, so rendering this outside the builder's provider fails here
  // and not later, with a missing descriptor.
  assert(source, "Values of rules belong into a filter builder");
  return <PresentationFilterBuilderValueRenderer {...source} {...props} />;
}
