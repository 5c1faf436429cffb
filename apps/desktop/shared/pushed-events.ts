/*
 * Plain payloads that report how connecting an integration ended, why a web handoff failed, that
 * an automation was switched, and what badge to draw.
 */
import type { HandoffFailureReason } from '@ostral/core/account/auth-status';

export interface IntegrationConnectResolved {
  workspaceId: string;
  integrationId: string;
  status: 'connected' | 'failed' | 'timeout' | 'cancelled';
  /**
   * May be absent with any status, "connected" included, as the type ties it to none.
   */
  sourceId?: string;
}

export interface WebHandoffFailure {
  reason: HandoffFailureReason;
}

export interface AutomationEnabledChange {
  workspaceId: string;
  automationId: string;
  name: string;
  enabled: boolean;
  source: 'user' | 'agent' | 'seed';
  /** Milliseconds since the epoch. */
  at: number;
}

export interface BadgeDrawRequest {
  count: number;
  iconDataUrl: string;
}
