/*
 * Frames the filter content in a draggable, resizable dialog and keeps a failure of that content
 * from taking the frame with it. The title bar stands outside the `FailureGuard`, so it stays when
 * `ErrorState` replaces the content. All props but `isOpen` and `title` are handed on to the
 * content, and `onClose` serves both the content and the dialog.
 */
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import { NonIdealState } from "#ui/kit/frame/Alert.tsx";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { SvgError } from "#ui/kit/icons/errors/Error.tsx";
import { Dialog } from "#ui/kit/overlay/Dialog.tsx";
import { FilterDialogContent, type FilterDialogContentProps } from "./FilterDialogContent.tsx";
import "./PresentationInstanceFilterDialog.css";

export interface PresentationInstanceFilterDialogProps extends FilterDialogContentProps {
  readonly isOpen: boolean;
  /**
   * An empty text counts as absent too, and the translated default is shown instead.
   */
  readonly title?: string;
}

/** Lets people filter the instances that a descriptor describes. Whatever fails inside, the dialog can be closed. */
export function PresentationInstanceFilterDialog({ isOpen, title, ...content }: PresentationInstanceFilterDialogProps) {
  const { translate } = usePresentationTranslation();
  return (
    <Dialog
      className="presentation-instance-filter-dialog"
      isOpen={isOpen}
      onClose={content.onClose}
      closeOnEsc={false}
      preventDocumentScroll
      trapFocus
      isDraggable
      isResizable
      portal
    >
      <Dialog.Backdrop />
      <Dialog.Main className="presentation-instance-filter-dialog-content-container">
        <Dialog.TitleBar
          className="presentation-instance-filter-title"
          titleText={title || translate("instance-filter-builder.filter")}
        />
        <FailureGuard fallback={<ErrorState />}>
          <FilterDialogContent {...content} />
        </FailureGuard>
      </Dialog.Main>
    </Dialog>
  );
}

/**
 * Takes no error and shows a general text, so it fits as a fallback whatever was thrown. The alert
 * role lets screen readers announce it.
 */
export function ErrorState() {
  const { translate } = usePresentationTranslation();
  return (
    <div className="presentation-instance-filter-error">
      <NonIdealState
        role="alert"
        svg={<SvgError />}
        heading={translate("general.error")}
        description={translate("general.generic-error-description")}
      />
    </div>
  );
}
