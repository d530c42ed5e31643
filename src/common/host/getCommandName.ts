/** Returns what people type to run the host. From its sources npm does, and passes on what follows the dashes. */
export function getCommandName(isPackaged: boolean): string {
  return isPackaged ? "lumaro" : "npm start --";
}
