/*
 * Holds the sort and group state of a table and derives the rows to show from it. The rows are
 * sorted first and the sorted rows then grouped, so a new sort also renews the groups.
 */
import type { DataTableData } from '@ostral/core/tables/data-table-spec';
import { useMemo, useState } from 'react';
import { groupingOptions, groupRows, type TableGroupState } from './group-rows';
import { nextSort, sortRows, type TableSortState } from './sort-rows';

/**
 * Shared as the starting state, so its set must not be changed in place.
 */
const UNGROUPED: TableGroupState = { granularity: 'exact', collapsed: new Set() };

export type DataTableController = ReturnType<typeof useDataTableController>;

/** How one table is sorted, grouped and collapsed. Its inline and fullscreen views share this. */
export function useDataTableController(data: DataTableData) {
  const [sort, setSort] = useState<TableSortState>({});
  const [group, setGroup] = useState(UNGROUPED);
  const { key, granularity } = group;

  const processedRows = useMemo(() => sortRows(data.rows, sort), [data, sort]);
  const granularityOptions = useMemo(() => groupingOptions(data), [data]);
  // Depends on the key and granularity rather than on the whole group, so that folding a group
  // does not group the rows again.
  const groupedData = useMemo(
    () => groupRows(data, processedRows, { key, granularity }),
    [data, processedRows, key, granularity],
  );

  return {
    data,
    sort,
    group,
    processedRows,
    granularityOptions,
    groupedData,
    groupColumnLabel: data.columns.find((column) => column.key === key)?.label ?? key ?? '',
    hasActiveControls: sort.dir !== undefined || key !== undefined,
    handleSort: (key: string) => setSort((current) => nextSort(current, key)),
    // Starts with nothing collapsed, as the labels of the former groups no longer apply.
    groupBy: (key: string, granularity: string) => setGroup({ ...UNGROUPED, key, granularity }),
    clearGroup: () => setGroup(UNGROUPED),
    clearControls() {
      setSort({});
      setGroup(UNGROUPED);
    },
    toggleCollapsed(label: string) {
      const collapsed = new Set(group.collapsed);
      // delete returns false for a label that was not there, which is then added. This works on a
      // copy, so React sees a new set.
      if (!collapsed.delete(label)) collapsed.add(label);
      setGroup({ ...group, collapsed });
    },
  };
}
