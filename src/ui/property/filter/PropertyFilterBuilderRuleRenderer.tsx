import { useContext, useMemo } from "react";
import { Flex } from "#ui/kit/frame/Flex.tsx";
import { SvgAdd, SvgDelete } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ComboBox } from "#ui/kit/input/ComboBox.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { PropertyFilterBuilderRuleRenderingContext, useFilterBuilder } from "./contexts.ts";
import { PropertyFilterBuilderRuleOperatorRenderer } from "./PropertyFilterBuilderRuleOperatorRenderer.tsx";
import { PropertyFilterBuilderRuleValue } from "./PropertyFilterBuilderRuleValue.tsx";
import {
  isUnaryPropertyFilterBuilderOperator,
  type PropertyFilterBuilderPath,
  type PropertyFilterBuilderRule,
} from "./PropertyFilterBuilderState.ts";

export interface PropertyFilterBuilderRuleRendererProps {
  readonly path: PropertyFilterBuilderPath;
  readonly rule: PropertyFilterBuilderRule;
  readonly onRuleAdded: () => void;
  readonly canDelete?: boolean;
  readonly editorSystem?: EditorSystem;
}

/** A rule: a property, a comparison and a value. */
export function PropertyFilterBuilderRuleRenderer({
  path,
  rule: { property, operator, value, errorMessage },
  onRuleAdded,
  canDelete = true,
  editorSystem,
}: PropertyFilterBuilderRuleRendererProps) {
  const { actions, properties, onRulePropertySelected } = useFilterBuilder();
  const {
    ruleOperatorRenderer: Operator = PropertyFilterBuilderRuleOperatorRenderer,
    ruleValueRenderer: Value = PropertyFilterBuilderRuleValue,
    propertyRenderer,
    isDisabled = false,
  } = useContext(PropertyFilterBuilderRuleRenderingContext);
  const { translate } = UiComponents.useTranslation();
  const options = useMemo(
    () => properties.map(({ name, displayLabel }) => ({ value: name, label: displayLabel })),
    [properties],
  );
  const selectProperty = (name: string) => {
    const selected = properties.find((candidate) => candidate.name === name);
    actions.setRuleProperty(path, selected);
    if (selected) onRulePropertySelected?.(selected);
  };
  return (
    <fieldset className="fb-row-container" disabled={isDisabled} inert={isDisabled}>
      <ComboBox<string>
        className="fb-property-name"
        options={options}
        value={property?.name ?? null}
        onChange={selectProperty}
        itemRenderer={propertyRenderer && ((option) => propertyRenderer(option.value))}
        inputProps={{
          "aria-label": translate("filterBuilder.property"),
          placeholder: translate("filterBuilder.chooseProperty"),
        }}
      />
      {property && (
        <Operator property={property} operator={operator} onChange={(next) => actions.setRuleOperator(path, next)} />
      )}
      {property && operator && !isUnaryPropertyFilterBuilderOperator(operator) && (
        <div className="fb-property-value">
          <Value
            property={property}
            operator={operator}
            value={value}
            onChange={(next) => actions.setRuleValue(path, next)}
            editorSystem={editorSystem}
          />
          {errorMessage && (
            <StatusMessage status="negative" role="alert">
              {errorMessage}
            </StatusMessage>
          )}
        </div>
      )}
      <PropertyFilterBuilderToolbar
        onAddChild={() => {
          actions.addItem(path.slice(0, -1));
          onRuleAdded();
        }}
        onDelete={canDelete ? () => actions.removeItem(path) : undefined}
      />
    </fieldset>
  );
}

export interface PropertyFilterBuilderToolbarProps {
  readonly onAddChild: () => void;
  /** Absent for a rule that has to stay. */
  readonly onDelete: (() => void) | undefined;
}

export function PropertyFilterBuilderToolbar({ onAddChild, onDelete }: PropertyFilterBuilderToolbarProps) {
  const { translate } = UiComponents.useTranslation();
  return (
    <Flex className="fb-toolbar fb-row-toolbar">
      <IconButton
        size="small"
        styleType="borderless"
        className="fb-add-rule-button"
        label={translate("filterBuilder.add")}
        onClick={onAddChild}
      >
        <SvgAdd />
      </IconButton>
      <IconButton
        size="small"
        styleType="borderless"
        className="fb-remove-rule-button"
        label={translate("filterBuilder.delete")}
        disabled={!onDelete}
        onClick={onDelete}
      >
        <SvgDelete />
      </IconButton>
    </Flex>
  );
}
