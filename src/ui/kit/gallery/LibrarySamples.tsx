/*
 * Shows Material UI's own buttons, fields, switches, slider and tabs in one group, without state
 * or handlers.
 */
import { Button, Checkbox, FormControlLabel, MenuItem, Slider, Switch, Tab, Tabs, TextField } from "@mui/material";
import { Sample } from "./Sample.tsx";

/** Controls of the library that apps may use in addition to ours: they must look like them. */
export function LibrarySamples() {
  // The names go through `slotProps` to reach the input and the select inside the field; on
  // `TextField` itself they would land on its outer element. `value={0}` picks the first tab by
  // its position, and without a handler it stays picked.
  return (
    <Sample title="The library’s own">
      <Button variant="outlined">Undo changes</Button>
      <Button variant="contained">Save</Button>
      <Button>Add</Button>
      <TextField slotProps={{ htmlInput: { "aria-label": "Name" } }} placeholder="Wall 2.2" />
      <TextField select slotProps={{ select: { "aria-label": "Storey" } }} defaultValue="roof">
        <MenuItem value="roof">Roof</MenuItem>
        <MenuItem value="cellar">Cellar</MenuItem>
      </TextField>
      <FormControlLabel control={<Checkbox defaultChecked />} label="Checked" />
      <FormControlLabel control={<Switch defaultChecked />} label="Fold panels" />
      <Slider aria-label="Opacity" defaultValue={40} />
      <Tabs value={0} aria-label="Panels">
        <Tab label="Model" />
        <Tab label="Categories" />
      </Tabs>
    </Sample>
  );
}
