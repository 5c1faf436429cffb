/** A saved filter of a workspace's session list. */
export interface SessionListView {
  id: string;
  name: string;
  description?: string;
  /** A theme colour's name, or one colour for each mode. */
  color?: string | { light: string; dark: string };
  /** Evaluated by the pages against each session, such as "hasUnread == true". */
  expression: string;
}

export function getDefaultViews(): SessionListView[] {
  return [
    {
      id: 'view-new',
      name: 'New',
      description: 'Sessions with unread messages',
      color: 'accent',
      expression: 'hasUnread == true',
    },
    {
      id: 'view-plan',
      name: 'Plan',
      description: 'Sessions with a pending plan awaiting approval',
      color: 'info',
      expression: 'hasPendingPlan == true',
    },
    {
      id: 'view-processing',
      name: 'Processing',
      description: 'Sessions where the agent is currently running',
      color: 'success',
      expression: 'isProcessing == true',
    },
  ];
}
