/*
 * Sends usage events and profile updates to Mixpanel. initAnalytics must run first, since it fills
 * the module state without which the other calls send nothing. Events go through track, which
 * drops banned fields, adds the common ones and identifies the sender by user, or by device while
 * nobody is signed in. The user id lives outside the running state, so it can be set before
 * initAnalytics and outlasts a repeated call.
 */
import { isReferralEvent, type UiEvent } from '@ostral/contract/ui-event';
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { AppFacet } from '@ostral/host/facets/app';
import { BUILD_SETTINGS } from '@ostral/shared/config/build-settings';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { mainLog } from '@ostral/shared/logging/logger';
import { telemetryOptedOut } from '@ostral/shared/telemetry/opt-out';
import { decodeUserIdFromJwt } from './jwt-user-id';
import { type AnalyticsClient, createMixpanelClient, type Properties } from './mixpanel-client';

const ANALYTICS_FLUSH_TIMEOUT_MS = 1500;
const EVENT_SCHEMA_VERSION = 1;
/**
 * A platform that is not listed is reported under its Node name, because initAnalytics falls back
 * to the platform value.
 */
const OS_NAMES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'Mac OS X',
  win32: 'Windows',
  linux: 'Linux',
};

/** Names that could carry what the user wrote, or a secret. */
const BANNED_FIELD_PATTERNS = [
  /prompt|response|message_text|tool_(input|output|result)|file_path|stack_trace/i,
  /credential|secret|password|api_key/i,
  /(content|token)$/i,
  /^(text|error_message)$/i,
];

/** Absent while analytics is off. Without a client, calls are only logged, and only in debug mode. */
let running: { common: Properties; openedAt: number; debug: boolean; client?: AnalyticsClient } | undefined;
let userId: string | undefined;

function debugLog(...data: unknown[]): void {
  if (running?.debug) mainLog.info('[analytics]', ...data);
}

export function initAnalytics(
  { version, platform, isPackaged }: Pick<AppFacet, 'version' | 'platform' | 'isPackaged'>,
  env: NodeJS.ProcessEnv = process.env,
  createClient: (token: string) => AnalyticsClient = createMixpanelClient,
  token = BUILD_SETTINGS.OSTRAL_MIXPANEL_TOKEN,
): void {
  // Cleared before the opt-out check, so that a repeated call with telemetry disabled also stops
  // an earlier run.
  running = undefined;
  if (telemetryOptedOut(env)) {
    mainLog.info('[analytics] Disabled via OSTRAL_DISABLE_TELEMETRY');
    return;
  }
  const common = {
    app_version: version,
    platform,
    $os: OS_NAMES[platform] ?? platform,
    is_packaged: isPackaged,
    event_schema_version: EVENT_SCHEMA_VERSION,
  };
  running = { common, openedAt: Date.now(), debug: Boolean(env.DEBUG_ANALYTICS) };
  // The arguments are built before debugLog can return, so this check avoids looking up the device
  // id for a line that would not be logged.
  if (running.debug) debugLog(`device_id=${getDeviceId()} user_id=${userId ?? 'none'}`, common);
  if (isPackaged && token) running.client = createClient(token);
  else mainLog.info('[analytics] Disabled: not a packaged build with a project token');
}

/**
 * Goes by the name alone and does not look at values. Patterns without anchors match anywhere, so
 * response_time would be dropped too.
 */
function withoutBannedFields(properties: Properties): Properties {
  return Object.fromEntries(
    Object.entries(properties).filter(([name]) => {
      const banned = BANNED_FIELD_PATTERNS.some((pattern) => pattern.test(name));
      if (banned) mainLog.warn(`[analytics] Dropped banned field: ${name}`);
      return !banned;
    }),
  );
}

/**
 * Uses the local calendar, where toISOString would give the UTC day. Months count from zero, hence
 * the + 1: 5 March 2025 becomes 2025-03-05.
 */
function formatLocalDay(date: Date): string {
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-');
}

/** Never fails and never waits. */
export function track(event: string, properties: Properties = {}): void {
  if (!running) return;
  const safe = withoutBannedFields(properties);
  const deviceId = getDeviceId();
  debugLog('TRACK', event, userId ? `user_id=${userId}` : `device_id=${deviceId} (anonymous)`, safe);
  // Later spreads win: a caller may override a common field, but not the day or the identity
  // fields that follow. $user_id is left out entirely while nobody is signed in.
  running.client?.track(event, {
    ...running.common,
    ...safe,
    local_day: formatLocalDay(new Date()),
    distinct_id: userId ?? deviceId,
    $device_id: deviceId,
    ...(userId && { $user_id: userId }),
  });
}

export function trackUiEvent(event: UiEvent): void {
  track(
    event.type,
    isReferralEvent(event) ? { ...event.properties, user_id: userId ?? '' } : event.properties,
  );
}

/**
 * Measures from the last initAnalytics, in whole seconds: 90,400 ms gives 90. Call it before
 * flushAnalytics if that flush is to include the event.
 */
export function trackAppClose(): void {
  if (running)
    track('desktop_app_closed', {
      session_duration_seconds: Math.round((Date.now() - running.openedAt) / 1000),
    });
}

export async function flushAnalytics(timeoutMs = ANALYTICS_FLUSH_TIMEOUT_MS): Promise<void> {
  if (!running?.client) return;
  // The flush is mapped to true because a falsy result is read below as a missed deadline.
  const flushed = await withDeadline(
    running.client.flush().then(() => true),
    timeoutMs,
  );
  if (!flushed) mainLog.warn(`[analytics] Flush timed out after ${timeoutMs}ms; continuing shutdown`);
}

export function setAuthenticatedUserFromJwt(jwt: string): void {
  userId = decodeUserIdFromJwt(jwt);
}

export function clearAuthenticatedUser(): void {
  userId = undefined;
}

export function identifyUser(name: string, email?: string, ipHash?: string, authMethod?: string): void {
  // Blank values are filtered out after trimming, so a name of only spaces does not overwrite the
  // one already in the profile.
  const given = Object.entries({
    $name: name.trim(),
    $email: email?.trim(),
    ipHash,
    auth_method: authMethod,
  }).filter(([, value]) => value);
  if (!running || given.length === 0) return;
  debugLog('IDENTIFY', userId ?? 'skipped: nobody is signed in');
  if (!userId || !running.client) return;
  running.client.updateProfile(userId, '$set', { ...running.common, ...Object.fromEntries(given) });
  // Mixpanel writes $set_once only where the property has no value yet, so later sign-ins keep the
  // first date.
  running.client.updateProfile(userId, '$set_once', { $created: new Date().toISOString() });
  mainLog.info('[analytics] Identified user');
}

/**
 * $add raises the stored numbers, so pass increments and not totals. Counts that arrive while
 * nobody is signed in are dropped, not kept for later.
 */
export function incrementUserCounters(counters: Record<string, number>): void {
  debugLog('INCREMENT', userId ?? 'skipped: nobody is signed in', counters);
  if (userId) running?.client?.updateProfile(userId, '$add', counters);
}
