/*
 * Defines the analytics events as zod schemas and derives their TypeScript type from the same
 * source, so the two cannot drift apart. The union picks a schema by `type` and then checks the
 * properties, so an event of an unlisted type fails to parse.
 */
import { z } from 'zod';

const ANALYTICS_PAGES = [
  'login',
  'home',
  'sessions',
  'automations',
  'sources',
  'skills',
  'memory',
  'files',
  'settings',
  'onboarding',
] as const;

/**
 * `Type` is inferred as the literal, not as `string`. Without that, checking `type` could not
 * narrow a `UiEvent`.
 */
const event = <Type extends string, Shape extends z.ZodRawShape>(type: Type, shape: Shape) =>
  z.object({ type: z.literal(type), properties: z.object(shape) });

const text = z.string();
/**
 * Shared, so that a started and a failed login accept the same methods.
 */
const login = { method: z.enum(['oauth_google', 'magic_auth', 'web_handoff']) };

/** Everything a page may report to product analytics. Properties that are not named here are dropped. */
export const UI_EVENT_SCHEMAS = z.discriminatedUnion('type', [
  event('desktop_workbench_opened', { workspace_id: text, panel: text }),
  event('desktop_page_view', { page: z.enum(ANALYTICS_PAGES), id: text.optional() }),
  event('desktop_dictation_used', { session_id: text, workspace_id: text }),
  event('desktop_login_initiated', login),
  event('desktop_login_failed', login),
  event('desktop_onboarding_started', { has_name: z.boolean(), skip_available: z.boolean() }),
  event('desktop_onboarding_persona_selected', { persona: text }),
  event('desktop_onboarding_skill_selected', { skill_slug: text }),
  event('desktop_onboarding_skill_run', { skill_slug: text }),
  event('desktop_onboarding_skipped', { persona: text }),
  event('desktop_update_card_action', { action: z.enum(['shown', 'dismiss']), version: text }),
  event('referral_code_viewed', { referral_code: text }),
  event('referral_link_copied', { referral_code: text }),
  event('heartbeat_follow_enabled', {}),
  event('heartbeat_follow_disabled', {}),
  event('heartbeat_follow_permission_granted', {}),
  event('heartbeat_follow_permission_denied', {}),
]);

export type UiEvent = z.output<typeof UI_EVENT_SCHEMAS>;

/**
 * The prefix alone decides, so a new event named `referral_…` is included both at run time and in
 * the narrowed type.
 */
export function isReferralEvent(
  uiEvent: UiEvent,
): uiEvent is Extract<UiEvent, { type: `referral_${string}` }> {
  return uiEvent.type.startsWith('referral_');
}
