/*
 * Keeps the sorting, filters, column widths, page and expanded rows of a table in one state
 * object, changed by a reducer. Most actions carry an updater, which is either a new value or a
 * function of the old one; the two `external` actions carry the finished value. The reducer copies
 * the state and replaces what the action names, so the untouched parts keep their identity.
 */
import {
  type ColumnFiltersState,
  type ColumnSizingState,
  type ExpandedState,
  functionalUpdate,
  type PaginationState,
  type SortingState,
  type Updater,
} from '@tanstack/react-table';

export interface DataTableState {
  sorting: SortingState;
  columnFilters: ColumnFiltersState;
  /** Holds only the columns that the user has resized. */
  columnSizing: ColumnSizingState;
  globalFilter: string;
  pagination: PaginationState;
  expanded: ExpandedState;
}

type DataTableAction =
  | { type: 'sorting-changed'; updater: Updater<SortingState> }
  | { type: 'column-filters-changed'; updater: Updater<ColumnFiltersState> }
  | { type: 'column-sizing-changed'; updater: Updater<ColumnSizingState> }
  | { type: 'global-filter-changed'; updater: Updater<string> }
  | { type: 'pagination-changed'; updater: Updater<PaginationState> }
  | { type: 'expanded-changed'; updater: Updater<ExpandedState> }
  | { type: 'external-global-filter-changed'; globalFilter: string; resetPage: boolean }
  | { type: 'external-column-filter-changed'; columnFilters: ColumnFiltersState };

/**
 * Updaters are resolved here against the current state and not by the sender. Two that are
 * dispatched in a row therefore build on each other, and neither works from an outdated value.
 */
export function reduceDataTableState(state: DataTableState, action: DataTableAction): DataTableState {
  switch (action.type) {
    case 'sorting-changed':
      return { ...state, sorting: functionalUpdate(action.updater, state.sorting) };
    case 'column-filters-changed':
      return { ...state, columnFilters: functionalUpdate(action.updater, state.columnFilters) };
    case 'column-sizing-changed':
      return { ...state, columnSizing: functionalUpdate(action.updater, state.columnSizing) };
    case 'global-filter-changed':
      return { ...state, globalFilter: functionalUpdate(action.updater, state.globalFilter) };
    case 'pagination-changed':
      return { ...state, pagination: functionalUpdate(action.updater, state.pagination) };
    case 'expanded-changed':
      return { ...state, expanded: functionalUpdate(action.updater, state.expanded) };
    // A filter can leave fewer pages than the one being shown: on the third page, a search with a
    // single page of results would show no rows. `resetPage` goes back to the first page and keeps
    // the page size.
    case 'external-global-filter-changed':
      return {
        ...state,
        globalFilter: action.globalFilter,
        pagination: action.resetPage ? { ...state.pagination, pageIndex: 0 } : state.pagination,
      };
    // Replaces all column filters at once and leaves the page as it is.
    case 'external-column-filter-changed':
      return { ...state, columnFilters: action.columnFilters };
  }
}
