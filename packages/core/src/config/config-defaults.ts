/*
 * Describes the shape of the fallback values in types alone, with nothing checked at run time:
 * application settings lie under `defaults`, those of a workspace under `workspaceDefaults`, where
 * `effort` may be absent.
 */
import type { EffortLevel } from '../models/effort';
import type { SendMessageKey } from './stored-config';

/** The content of "config-defaults.json": the fallback of settings that "config.json" lacks. */
export interface ConfigDefaults {
  version: string;
  description: string;
  defaults: {
    notificationsEnabled: boolean;
    colorTheme: string;
    autoCapitalisation: boolean;
    sendMessageKey: SendMessageKey;
    dictationToggleShortcut: string;
    spellCheck: boolean;
    toolCallsExpandedByDefault: boolean;
    keepAwakeWhileRunning: boolean;
    fiberEnabled: boolean;
  };
  workspaceDefaults: {
    effort?: EffortLevel;
    localMcpServers: { enabled: boolean };
  };
}
