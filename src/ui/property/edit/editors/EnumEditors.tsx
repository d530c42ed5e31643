/*
 * Lets people pick one choice of a property, from a drop-down list or from a row of buttons. Both
 * editors take their choices from useEnumMetadata, which also accepts choices that arrive as a
 * promise, so an editor can be drawn empty first and fill in later. A pick goes out through
 * onChange and is committed right after it, because there is no separate step to confirm it.
 */
import { useContext, useEffect, useMemo, useState } from "react";
import { Logger } from "#core/logging/Logger.ts";
import {
  type ButtonGroupEditorParams,
  type EnumerationChoice,
  PropertyEditorParamTypes,
} from "#frontend/property/PropertyDescription.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { ChoiceNamesContext } from "#ui/property/edit/ChoiceNamesContext.ts";
import type {
  EditorMetadata,
  EditorProps,
  EnumEditorMetadata,
  PropertyEditorMetadata,
} from "#ui/property/edit/EditorSpec.ts";
import type { EnumEditorValue } from "#ui/property/edit/EditorValue.ts";
import { findParams } from "#ui/property/edit/findParams.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { useMergedText } from "./TextEditors.tsx";
import "#ui/kit/input/Segments.css";

type EnumEditorProps = EditorProps<EditorMetadata, EnumEditorValue>;

export function EnumEditor({ metadata, value, onChange, commit, size, disabled, id, label }: EnumEditorProps) {
  const { choices } = useEnumMetadata(metadata);
  const options = useMemo(() => choices.map((choice) => ({ value: choice.value, label: choice.label })), [choices]);
  return (
    <Select
      aria-label={label}
      triggerProps={{ id }}
      size={size}
      disabled={disabled}
      options={options}
      placeholder={useMergedText(metadata)}
      value={value?.choice ?? null}
      onChange={(choice) => {
        // The label travels along with the choice, and is empty when the choice is not in the
        // list.
        onChange({ choice, label: choices.find((known) => known.value === choice)?.label ?? "" });
        commit?.();
      }}
    />
  );
}

/** A row of buttons, one for each choice. */
export function EnumButtonGroupEditor({ metadata, value, onChange, commit, size, disabled, label }: EnumEditorProps) {
  const { choices } = useEnumMetadata(metadata);
  const buttons = findParams<ButtonGroupEditorParams>(metadata, PropertyEditorParamTypes.ButtonGroupData)?.buttons;
  // Without a value the first button looks pressed, although onChange has not been called for it.
  const active = value?.choice ?? choices[0]?.value;
  const hasNames = useContext(ChoiceNamesContext);
  return (
    <ButtonGroup role="toolbar" aria-label={label} className={hasNames ? "dxu-segments" : undefined}>
      {choices.map((choice, index) => {
        // Buttons belong to choices by position, so both lists must keep the same order. A choice
        // without a button of its own shows its label in place of an icon.
        const button = buttons?.[index];
        const state = {
          disabled: disabled || button?.isEnabledFunction?.() === false,
          "aria-pressed": choice.value === active,
          onClick: () => {
            onChange({ choice: choice.value });
            commit?.();
          },
        };
        return hasNames ? (
          <button key={choice.value} type="button" {...state}>
            {choice.label}
          </button>
        ) : (
          <IconButton key={choice.value} label={choice.label} size={size} {...state}>
            {button ? <SpecIcon iconSpec={button.iconSpec} /> : choice.label}
          </IconButton>
        );
      })}
    </ButtonGroup>
  );
}

/**
 * One shared array keeps its identity between renders, so the memo over the choices in EnumEditor
 * is not computed again while there are none.
 */
const noChoices: readonly EnumerationChoice[] = [];

/** Returns the metadata with its choices; there are none until a description has loaded its own. */
function useEnumMetadata(metadata: EditorMetadata | PropertyEditorMetadata | EnumEditorMetadata): EnumEditorMetadata {
  const given = "choices" in metadata ? metadata.choices : "enum" in metadata ? metadata.enum?.choices : undefined;
  const [loaded, setLoaded] = useState<{ readonly given: unknown; readonly choices: readonly EnumerationChoice[] }>();
  useEffect(() => {
    if (!(given instanceof Promise)) return;
    // A promise that settles after the choices were replaced or the editor was removed must not
    // set state any more. One that fails is logged, and the list stays empty.
    let isWanted = true;
    given.then(
      (choices) => isWanted && setLoaded({ given, choices }),
      (error: unknown) => Logger.logError(UiComponents.loggerCategory("EnumEditor"), error),
    );
    return () => {
      isWanted = false;
    };
  }, [given]);
  // Loaded choices count only while the promise they came from is still the given one. With
  // another promise the old choices drop out in the same render, before the effect runs.
  const choices = given instanceof Promise ? (loaded?.given === given ? loaded.choices : undefined) : given;
  const isStrict = "isStrict" in metadata ? metadata.isStrict : "enum" in metadata && metadata.enum?.isStrict === true;
  return { ...metadata, type: "enum", choices: choices ?? noChoices, isStrict };
}
