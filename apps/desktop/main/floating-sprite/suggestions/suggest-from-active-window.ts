/*
 * Turns a snapshot of the focused window into the result that the quick panel shows.
 * suggestFromActiveWindow splits the integrations catalog into connected and available ones, asks
 * the bound requester for proposals, with a screenshot if screen context is allowed, and hands
 * what comes back to composeBackendSuggestions. Each return goes through the inner answer
 * function, so that all results share one shape and the path taken is logged.
 */
import type { FloatingSpriteSuggestionsResult } from '@ostral/contract/floating-sprite';
import type { Host } from '@ostral/host/host';
import type { BackendFetch } from '../../backend/backend-fetch';
import { fetchIntegrationsCatalog } from '../../integrations/catalog-fetch';
import type { FocusedAppSnapshot } from '../focus/focused-app';
import { followLog } from '../follow-log';
import { captureFocusedWindowPng, getScreenPermissionStatus } from '../screen-capture';
import type { SuggestionIntegrationRef } from './capabilities';
import { composeBackendSuggestions } from './compose-cards';
import type { SuggestionRequester } from './suggestion-requester';

/**
 * Cuts the connected and the available list separately, so one prompt names at most 24
 * integrations.
 */
const MAX_PROMPT_INTEGRATIONS = 12;

interface SuggestionDeps {
  host: Pick<Host, 'privacy' | 'capture'>;
  backendFetch: BackendFetch;
  requester: SuggestionRequester;
}

interface SuggestionScene {
  snapshot: FocusedAppSnapshot | undefined;
  workspaceId: string | undefined;
  useScreenContext: boolean;
}

/**
 * Without a workspace nothing is fetched. A failed fetch is logged and leaves both lists empty, so
 * the suggestions go on without integrations. Any status other than 'available' counts as
 * connected.
 */
async function resolveCatalogSplit(backendFetch: BackendFetch, workspaceId: string | undefined) {
  const connected: SuggestionIntegrationRef[] = [];
  const available: SuggestionIntegrationRef[] = [];
  try {
    const catalog = workspaceId ? await fetchIntegrationsCatalog(backendFetch, workspaceId) : [];
    for (const { id, name, category, status } of catalog)
      (status === 'available' ? available : connected).push({ slug: id, name: name.trim(), category });
  } catch (error) {
    followLog.warn('failed to fetch integrations catalog for quick panel', error);
  }
  return { connected, available };
}

/**
 * A title of nothing but spaces becomes 'Untitled window', and the url key is left out altogether
 * when there is no address.
 */
function describeActiveApp({ bundleId, ownerName, title, url }: FocusedAppSnapshot) {
  return { bundleId, ownerName, title: title.trim() || 'Untitled window', ...(url && { url }) };
}

/** Every expected failure is an answer without cards, whose `debug` says why. */
export async function suggestFromActiveWindow(
  { host, backendFetch, requester }: SuggestionDeps,
  { snapshot, workspaceId, useScreenContext }: SuggestionScene,
): Promise<FloatingSpriteSuggestionsResult> {
  const { connected, available } = await resolveCatalogSplit(backendFetch, workspaceId);
  const connectedIntegrations = connected.slice(0, MAX_PROMPT_INTEGRATIONS);
  const screenPermissionStatus = getScreenPermissionStatus(host);
  const bundleId = snapshot?.bundleId;
  followLog.info('suggest invoked', { workspaceId, bundleId, useScreenContext, screenPermissionStatus });

  // Passing found is what makes the mode 'content'. Its fields are spread after the defaults and
  // so replace them.
  function answer(
    debug: FloatingSpriteSuggestionsResult['debug'],
    found?: Pick<FloatingSpriteSuggestionsResult, 'captureUsed' | 'suggestions'>,
  ): FloatingSpriteSuggestionsResult {
    followLog.info('suggestion path', { ...debug, bundleId });
    return {
      mode: found ? 'content' : 'fallback',
      screenPermissionStatus,
      activeApp: snapshot ? describeActiveApp(snapshot) : null,
      connectedIntegrations: connectedIntegrations.map(({ name }) => name),
      captureUsed: false,
      suggestions: [],
      ...found,
      debug,
    };
  }

  if (!snapshot) return answer({ path: 'static-no-snapshot' });
  // Bound before the capture, so that no screenshot is taken when no connection could use it.
  const requestLlmSuggestions = requester.bind();
  if (!requestLlmSuggestions) return answer({ path: 'static-metadata', llmError: 'no_requester_bound' });

  const screenshotPng = useScreenContext
    ? await captureFocusedWindowPng(host, snapshot.windowId, 'thumbnail')
    : undefined;
  const outcome = await requestLlmSuggestions({
    snapshot,
    connectedIntegrations,
    availableIntegrations: available.slice(0, MAX_PROMPT_INTEGRATIONS),
    useScreenContext,
    screenshotPng,
  });
  // Consent alone does not count: if the capture yields nothing, the path ends in 'metadata' even
  // with useScreenContext on. The basis speaks of the picture only, since the requester may still
  // have read the window's text.
  const captureUsed = screenshotPng !== undefined;
  const basis = captureUsed ? 'screen' : 'metadata';
  const llmLatencyMs = outcome.latencyMs;
  if (outcome.status === 'error')
    return answer(
      { path: `static-${basis}`, llmLatencyMs, llmError: outcome.reason },
      { captureUsed, suggestions: [] },
    );
  // Gets the uncut list of available integrations, so one beyond the twelfth, which the prompt
  // left out, can still be matched here.
  const suggestions = composeBackendSuggestions(outcome.suggestions, snapshot, available);
  return answer({ path: `llm-${basis}`, llmLatencyMs }, { captureUsed, suggestions });
}
