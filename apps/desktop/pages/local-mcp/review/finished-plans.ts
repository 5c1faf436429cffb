import type { TrustedGithubInstallReview } from '@ostral/core/local-mcp/github-install';
import { create } from 'zustand';

/** Install plans take minutes to write. Each waits here until the page is open with no other review on it. */
export const useFinishedPlans = create<{ plans: readonly TrustedGithubInstallReview[] }>(() => ({
  plans: [],
}));

export function keepFinishedPlan(plan: TrustedGithubInstallReview): void {
  useFinishedPlans.setState(({ plans }) => ({ plans: [...plans, plan] }));
}

export function forgetFinishedPlan(plan: TrustedGithubInstallReview): void {
  useFinishedPlans.setState(({ plans }) => ({ plans: plans.filter((other) => other !== plan) }));
}
