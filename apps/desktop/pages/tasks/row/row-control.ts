import { noDrag } from '../../ui/drag-sensors';

/** Spread on a control inside a task's row: pressing it neither opens the row nor starts a drag. */
export const rowControl = { 'data-stop-row-open': '', ...noDrag } as const;
