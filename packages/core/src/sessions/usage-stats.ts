export interface SessionStamp {
  createdAt: number | null;
  lastMessageAt: number | null;
}

export interface AppUsage {
  slug: string;
  label: string;
  toolCount: number;
  iconDataUrl: string | null;
}

/** How much the user has worked with the agent on this machine. Times are epoch milliseconds. */
export interface UsageStats {
  stamps: SessionStamp[];
  firstSessionAt: number | null;
  totalSessions: number;
  userMessages: number;
  assistantMessages: number;
  longestStreakDays: number;
  /** `dateKey` is the local day, as "YYYY-MM-DD". */
  busiestDay: { dateKey: string; sessionCount: number } | null;
  avgMessagesPerWeek: number;
  topApps: AppUsage[];
}
