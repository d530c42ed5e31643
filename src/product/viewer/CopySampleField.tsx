import { text } from "#product/home/texts.ts";
import { useCopySample } from "#product/home/useCopySample.ts";
import { isSample } from "#product/models/openSample.ts";
import { StatusBarField } from "#ui/bars/statusBar/StatusBarField.tsx";
import { SvgCopy } from "#ui/kit/icons/icons.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";

/** Leads from the sample to a copy of it that others can work with, too. */
export function CopySampleField() {
  const connection = useActiveVarnixConnection();
  const copySample = useCopySample();
  if (!copySample || !isSample(connection)) return null;
  return (
    <StatusBarField onClick={copySample}>
      <SvgCopy />
      {text("copyToProject.action")}
    </StatusBarField>
  );
}
