import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgChevronLeft, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import "#ui/kit/input/Input.css";

/** What a table tells to what draws its pages. */
export interface PaginatorRendererProps {
  /** The first page is 0. */
  readonly currentPage: number;
  readonly pageSize: number;
  readonly totalRowsCount: number;
  readonly isLoading: boolean;
  readonly onPageChange: (page: number) => void;
  readonly onPageSizeChange: (pageSize: number) => void;
}

export interface TablePaginatorProps extends PaginatorRendererProps {
  /** Offers these numbers of rows. */
  readonly pageSizeList?: readonly number[];
}

/** Leads through the pages of a table. At the first and last one the buttons keep the focus, and do nothing. */
export function TablePaginator({
  currentPage,
  pageSize,
  totalRowsCount,
  isLoading,
  onPageChange,
  onPageSizeChange,
  pageSizeList,
}: TablePaginatorProps) {
  const { translate } = useTranslation();
  const end = Math.min((currentPage + 1) * pageSize, totalRowsCount);
  // The present number is offered too: a list without it would show another one.
  const sizes = Array.from(new Set([...(pageSizeList ?? []), pageSize])).sort((first, second) => first - second);
  const isFirst = currentPage === 0;
  const isLast = isLoading || end >= totalRowsCount;
  return (
    <div className="dxu-table-paginator">
      {pageSizeList && (
        <select
          className="dxu-input"
          aria-label={translate("table.pageSize")}
          value={pageSize}
          onChange={({ target }) => onPageSizeChange(Number(target.value))}
        >
          {sizes.map((size) => (
            <option key={size}>{size}</option>
          ))}
        </select>
      )}
      <IconButton
        styleType="borderless"
        label={translate("table.previousPage")}
        aria-disabled={isFirst || undefined}
        onClick={() => !isFirst && onPageChange(currentPage - 1)}
      >
        <SvgChevronLeft />
      </IconButton>
      <span role="status">
        {totalRowsCount === 0 ? 0 : currentPage * pageSize + 1}–{end} / {totalRowsCount}
      </span>
      <IconButton
        styleType="borderless"
        label={translate("table.nextPage")}
        aria-disabled={isLast || undefined}
        onClick={() => !isLast && onPageChange(currentPage + 1)}
      >
        <SvgChevronRight />
      </IconButton>
    </div>
  );
}
