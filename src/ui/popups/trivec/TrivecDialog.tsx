import { type CSSProperties, useState } from "react";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { Dialog } from "#ui/kit/overlay/Dialog.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { TrivecFieldContainer, type TrivecFieldContainerProps } from "./TrivecFieldContainer.tsx";

export interface TrivecDialogProps extends Pick<TrivecFieldContainerProps, "orientation"> {
  /** Whether it is open at first. */
  readonly opened: boolean;
  /** Called once it has closed. */
  readonly onClose?: () => void;
  readonly className?: string;
  readonly style?: CSSProperties;
}

/** The values of the next point, in a box that people can move. */
export function TrivecDialog({
  opened,
  onClose,
  className,
  style,
  orientation = Orientation.Vertical,
}: TrivecDialogProps) {
  const { translate } = useTranslation();
  const [isOpen, setOpen] = useState(opened);
  const close = () => {
    setOpen(false);
    onClose?.();
  };
  const minWidth = orientation === Orientation.Horizontal ? 500 : 250;
  return (
    <Dialog
      isOpen={isOpen}
      onClose={close}
      closeOnEsc
      isDraggable
      preventDocumentScroll
      className={className}
      style={style}
    >
      <Dialog.Main style={{ minHeight: 75, minWidth, width: "auto" }}>
        <Dialog.TitleBar titleText={translate("trivec.dialogTitle")} />
        <Dialog.Content style={{ padding: 0 }}>
          <TrivecFieldContainer orientation={orientation} />
        </Dialog.Content>
      </Dialog.Main>
    </Dialog>
  );
}
