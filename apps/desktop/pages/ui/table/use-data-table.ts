/*
 * Builds the table model behind a data table. All state lives in one reducer: the table reports
 * its changes as updaters, two effects report changed filter props, and the reduced state goes
 * back into the table. The row models for paging and for nested rows are added only when the
 * options ask for them.
 */
import {
  type ColumnDef,
  type ColumnFiltersState,
  getCoreRowModel,
  getExpandedRowModel,
  getFilteredRowModel,
  getPaginationRowModel,
  getSortedRowModel,
  type RowData,
  type Table,
  useReactTable,
} from '@tanstack/react-table';
import { useEffect, useReducer } from 'react';
import { type DataTableState, reduceDataTableState } from './data-table-state';

/**
 * Merges with the library's own interface, so its type parameters must stay the same, even though
 * no field uses them.
 */
declare module '@tanstack/react-table' {
  interface ColumnMeta<TData extends RowData, TValue> {
    /** The column takes all remaining width. */
    fillWidth?: boolean;
    /**
     * Needed for truncate to take effect in an automatic layout, where unbroken text would
     * otherwise widen the column.
     */
    maxWidth?: number | string;
    truncate?: boolean;
  }
}

export interface DataTableOptions<Row> {
  columns: ColumnDef<Row>[];
  /** Keep its identity between renders: a new list counts as new data. */
  data: Row[];
  globalFilter?: string;
  filterColumn?: string;
  filterValue?: unknown;
  pagination?: boolean;
  /** Read once, at mount. */
  pageSize?: number;
  getSubRows?: (row: Row) => Row[] | undefined;
  defaultExpanded?: boolean;
}

/**
 * Only undefined means no filter; null, false and an empty string are passed on as values to
 * filter by.
 */
function columnFiltersOf(id: string | undefined, value: unknown): ColumnFiltersState {
  return id === undefined || value === undefined ? [] : [{ id, value }];
}

export function useDataTable<Row>({
  columns,
  data,
  globalFilter,
  filterColumn,
  filterValue,
  pagination = false,
  pageSize = 50,
  getSubRows,
  defaultExpanded = true,
}: DataTableOptions<Row>): Table<Row> {
  // The reducer takes this at mount only. Later filter props arrive through the effects below,
  // while a changed defaultExpanded has no effect. For expanded, true means every row and an empty
  // object means none.
  const initial: DataTableState = {
    sorting: [],
    columnFilters: columnFiltersOf(filterColumn, filterValue),
    columnSizing: {},
    globalFilter: globalFilter ?? '',
    pagination: { pageIndex: 0, pageSize },
    expanded: getSubRows && defaultExpanded ? true : {},
  };
  const [state, dispatch] = useReducer(reduceDataTableState, initial);

  // An undefined filter leaves the table's own text alone, while an empty string is sent on. It
  // also runs after mount, when it repeats the initial value.
  useEffect(() => {
    if (globalFilter !== undefined)
      dispatch({ type: 'external-global-filter-changed', globalFilter, resetPage: pagination });
  }, [globalFilter, pagination]);

  // Without a filterColumn the column filters belong to the table. With one, an undefined
  // filterValue sends an empty list.
  useEffect(() => {
    if (filterColumn === undefined) return;
    dispatch({
      type: 'external-column-filter-changed',
      columnFilters: columnFiltersOf(filterColumn, filterValue),
    });
  }, [filterColumn, filterValue]);

  // Without a paging model the table answers all rows, although the state still holds a page size.
  return useReactTable({
    columns,
    data,
    state,
    getSubRows,
    globalFilterFn: 'includesString',
    columnResizeMode: 'onChange',
    autoResetPageIndex: pagination,
    getCoreRowModel: getCoreRowModel(),
    getSortedRowModel: getSortedRowModel(),
    getFilteredRowModel: getFilteredRowModel(),
    getPaginationRowModel: pagination ? getPaginationRowModel() : undefined,
    getExpandedRowModel: getSubRows && getExpandedRowModel(),
    // An updater is either the new value or a function of the old one, and is handed to the
    // reducer unresolved.
    onSortingChange: (updater) => dispatch({ type: 'sorting-changed', updater }),
    onColumnFiltersChange: (updater) => dispatch({ type: 'column-filters-changed', updater }),
    onColumnSizingChange: (updater) => dispatch({ type: 'column-sizing-changed', updater }),
    onGlobalFilterChange: (updater) => dispatch({ type: 'global-filter-changed', updater }),
    onPaginationChange: (updater) => dispatch({ type: 'pagination-changed', updater }),
    onExpandedChange: (updater) => dispatch({ type: 'expanded-changed', updater }),
  });
}
