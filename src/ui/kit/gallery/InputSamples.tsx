/*
 * Lays out the kit's input controls in titled groups, from text fields to file uploads, each in a
 * few typical states. The component keeps no state and its callbacks do nothing: what a control
 * shows at first comes from constants in its props. The option list, the palette and the date are
 * made once, when the module loads, and so stay the same objects through all renders. The files
 * and the picked colour are made anew on each render.
 */
import { SvgSearch } from "#ui/kit/icons/icons.tsx";
import { AutoSuggest } from "#ui/kit/input/AutoSuggest.tsx";
import { Checkbox, Radio, RadioTile, RadioTileGroup, ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { ColorPalette, ColorPicker } from "#ui/kit/input/ColorPicker.tsx";
import { ColorValue } from "#ui/kit/input/ColorValue.ts";
import { ComboBox } from "#ui/kit/input/ComboBox.tsx";
import { DatePicker } from "#ui/kit/input/DatePicker.tsx";
import { FieldCollection } from "#ui/kit/input/FieldCollection.tsx";
import { FileUpload, FileUploadCard, FileUploadTemplate } from "#ui/kit/input/FileUpload.tsx";
import { IconInput, InputLabel, Textarea, TextInput } from "#ui/kit/input/Input.tsx";
import { InputGroup, LabelledInput } from "#ui/kit/input/InputGrid.tsx";
import { LabelledSelectField } from "#ui/kit/input/LabelledSelect.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { Slider } from "#ui/kit/input/Slider.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Each value equals its label: "Roof" becomes `{ value: "Roof", label: "Roof" }`. The defaults
 * below, "Roof" and "Cellar", are therefore written like the labels, and renaming a storey here
 * means renaming it there. The five controls that offer options share this list, even the one for
 * materials.
 */
const storeys = ["Cellar", "Ground floor", "First floor", "Roof"].map((label) => ({ value: label, label }));
/**
 * `map` calls `create` without a `this` and passes the index and the array after the name, so
 * `create` has to manage with its first argument.
 */
const colors = ["red", "green", "blue", "black", "white"].map(ColorValue.create);
/**
 * Months count from zero: this is 12 February 2027, 12:30 in the local time zone. A fixed date
 * keeps the picker's look the same from day to day.
 */
const noon = new Date(2027, 1, 12, 12, 30);

/** What people type, choose and switch. */
export function InputSamples() {
  // Radio buttons with one `name` form a group, so "units" and "colours" must stay different, or a
  // choice in one would clear the other. The label "Colour" finds its field by the id "colour",
  // which must be unique on the page.
  return (
    <>
      <Sample title="Fields">
        <LabelledInput label="Name" placeholder="Wall 2.2" required />
        <LabelledInput label="Thickness" defaultValue="abc" status="negative" message="This is no length." />
        <IconInput aria-label="Find" icon={<SvgSearch />} defaultValue="Bridge" />
        <InputLabel label="Height" status="warning" message="Higher than the storey">
          <TextInput defaultValue="4.2 m" />
        </InputLabel>
        <DebouncedSearchBox label="Find in the model" onSearch={() => {}} />
        <FieldCollection>
          <label htmlFor="colour">Colour</label>
          <TextInput id="colour" defaultValue="Red" />
        </FieldCollection>
        <Textarea aria-label="Note" placeholder="Note" />
      </Sample>
      <Sample title="Choices">
        <Checkbox label="Checked" defaultChecked />
        <Checkbox label="Some" indeterminate />
        <Checkbox label="Disabled" disabled />
        <ToggleSwitch label="Fold panels" defaultChecked />
        <ToggleSwitch label="Hide toolbars" />
        <InputGroup label="Units" displayStyle="inline">
          <Radio name="units" label="Metric" defaultChecked />
          <Radio name="units" label="Imperial" />
        </InputGroup>
        <RadioTileGroup label="Colours">
          <RadioTile name="colours" label="Light" description="For bright rooms" defaultChecked />
          <RadioTile name="colours" label="Dark" description="For the evening" />
        </RadioTileGroup>
      </Sample>
      <Sample title="Lists of options">
        <LabelledSelectField label="Storey" options={storeys} defaultValue="Roof" message="Where the wall stands" />
        <Select aria-label="Storey, by the browser" options={storeys} native placeholder="Choose one" />
        <Select aria-label="Storeys" options={storeys} multiple defaultValue={["Cellar", "Roof"]} />
        <ComboBox options={storeys} inputProps={{ "aria-label": "Find a storey", placeholder: "Find a storey" }} />
        <AutoSuggest aria-label="Material" placeholder="Material" options={storeys} onSuggestionSelected={() => {}} />
      </Sample>
      <Sample title="Sliders">
        <Slider aria-label="Opacity" values={[40]} />
        <Slider aria-label="Storeys" values={[2, 7]} max={10} tickLabels={["0", "5", "10"]} />
      </Sample>
      <Sample title="Colour">
        <ColorPicker selectedColor={ColorValue.create("#27649c")} showAlpha>
          <ColorPalette colors={colors} />
        </ColorPicker>
      </Sample>
      <Sample title="Date and time">
        <DatePicker date={noon} showTime />
      </Sample>
      <Sample title="Files">
        <FileUpload onFileDropped={() => {}}>
          <FileUploadTemplate onChange={() => {}} />
        </FileUpload>
        <FileUploadCard files={[new File(["model"], "bridge.qvf")]} />
      </Sample>
    </>
  );
}
