/** The named channels between the pages and the main process. `channel-signatures.ts` says what each carries. */
export const IPC_CHANNELS = {
  GET_WINDOW_CONTEXT: 'window:getContext',
  GET_WINDOW_MODE: 'window:getMode',
  OPEN_WORKSPACE: 'window:openWorkspace',
  SWITCH_WORKSPACE: 'window:switchWorkspace',
  SET_WINDOW_ROUTE: 'window:setRoute',
  WINDOW_CONTEXT_CHANGED: 'window:contextChanged',
  CLOSE_WINDOW: 'window:close',
  WINDOW_CLOSE_REQUESTED: 'window:closeRequested',
  WINDOW_CONFIRM_CLOSE: 'window:confirmClose',
  WINDOW_CANCEL_CLOSE: 'window:cancelClose',
  WINDOW_DELAY_CLOSE: 'window:delayClose',
  WINDOW_SET_TRAFFIC_LIGHTS: 'window:setTrafficLights',

  SESSION_EVENT: 'session:event',
  LOCAL_MCP_TRUSTED_GITHUB_PLANNER_STREAM: 'local-mcp:trustedGithubPlannerStream',

  READ_FILE: 'file:read',
  READ_FILE_IF_EXISTS: 'file:readIfExists',
  READ_FILE_DATA_URL: 'file:readDataUrl',
  READ_FILE_THUMBNAIL: 'file:readThumbnail',
  READ_FILE_BINARY: 'file:readBinary',
  READ_FILE_STATS: 'file:readStats',
  READ_SESSION_FILE: 'session-file:read',
  READ_SESSION_FILE_DATA_URL: 'session-file:readDataUrl',
  READ_SESSION_FILE_THUMBNAIL: 'sessionFile:readThumbnail',
  READ_SESSION_FILE_BINARY: 'session-file:readBinary',
  READ_SESSION_FILE_STATS: 'session-file:readStats',
  OPEN_FILE_DIALOG: 'file:openDialog',
  READ_FILE_ATTACHMENT: 'file:readAttachment',
  STORE_ATTACHMENT: 'file:storeAttachment',
  GENERATE_THUMBNAIL: 'file:generateThumbnail',

  FS_SEARCH: 'fs:search',
  DEBUG_LOG: 'debug:log',
  SESSION_FILES_CHANGED: 'session:filesChanged',

  GET_SYSTEM_THEME: 'theme:getSystem',
  SYSTEM_THEME_CHANGED: 'theme:systemChanged',
  GET_HOME_DIR: 'system:getHomeDir',
  IS_DEBUG_MODE: 'system:isDebugMode',

  UPDATE_CHECK: 'update:check',
  UPDATE_DOWNLOAD: 'update:download',
  UPDATE_GET_INFO: 'update:getInfo',
  UPDATE_INSTALL: 'update:install',
  UPDATE_DISMISS: 'update:dismiss',
  UPDATE_GET_DISMISSED: 'update:getDismissed',
  UPDATE_CLEAR_CACHE: 'update:clearCache',
  UPDATE_SCHEDULE_IDLE_INSTALL: 'update:scheduleIdleInstall',
  UPDATE_AVAILABLE: 'update:available',
  UPDATE_DOWNLOAD_PROGRESS: 'update:downloadProgress',

  OPEN_URL: 'shell:openUrl',
  OPEN_FILE: 'shell:openFile',
  SHOW_IN_FOLDER: 'shell:showInFolder',
  START_DRAG: 'shell:startDrag',
  OPEN_SESSION_FILE: 'session-file:open',
  SHOW_SESSION_FILE_IN_FOLDER: 'session-file:showInFolder',
  START_SESSION_FILE_DRAG: 'session-file:startDrag',

  MENU_CHECK_FOR_UPDATES: 'menu:checkForUpdates',
  MENU_NEW_CHAT: 'menu:newChat',
  MENU_OPEN_SETTINGS: 'menu:openSettings',
  MENU_KEYBOARD_SHORTCUTS: 'menu:keyboardShortcuts',
  MENU_SHOW_SIGNUP_FLOW: 'menu:showSignUpFlow',
  MENU_TOGGLE_FOCUS_MODE: 'menu:toggleFocusMode',
  MENU_TOGGLE_SIDEBAR: 'menu:toggleSidebar',

  APP_RESET: 'app:reset',
  SHOW_LOGOUT_CONFIRMATION: 'auth:showLogoutConfirmation',
  SHOW_DELETE_SESSION_CONFIRMATION: 'session:showDeleteConfirmation',
  CREDENTIAL_HEALTH_CHECK: 'credentials:healthCheck',

  INTRO_SHOW: 'intro:show',
  INTRO_HANDOFF: 'intro:handoff',
  OPEN_FOLDER_DIALOG: 'dialog:openFolder',

  IPC: 'ipc',
  RESOURCE_INVALIDATED: 'resource:invalidated',
  INTEGRATION_CONNECT_RESOLVED: 'integration:connectResolved',
  HEARTBEAT_STATE: 'heartbeat:state',
  FLOATING_SPRITE_CONFIG: 'heartbeat:floating-sprite-config',
  FLOATING_SPRITE_VISIBILITY: 'heartbeat:floating-sprite-visibility',
  FLOATING_SPRITE_LAYOUT: 'heartbeat:floating-sprite-layout',
  BADGE_DRAW: 'badge:draw',
  NOTIFICATION_SHOWN: 'notification:shown',
  WINDOW_FOCUS_STATE: 'window:focusState',

  GET_GIT_BRANCH: 'git:getBranch',
  GITBASH_CHECK: 'git-bash:check',
  GITBASH_BROWSE: 'git-bash:browse',
  GITBASH_SET_PATH: 'git-bash:setPath',

  MENU_QUIT: 'menu:quit',
  MENU_MINIMIZE: 'menu:minimize',
  MENU_MAXIMIZE: 'menu:maximize',
  MENU_ZOOM_IN: 'menu:zoomIn',
  MENU_ZOOM_OUT: 'menu:zoomOut',
  MENU_ZOOM_RESET: 'menu:zoomReset',
  MENU_TOGGLE_DEVTOOLS: 'menu:toggleDevTools',
  MENU_UNDO: 'menu:undo',
  MENU_REDO: 'menu:redo',
  MENU_CUT: 'menu:cut',
  MENU_COPY: 'menu:copy',
  MENU_PASTE: 'menu:paste',
  MENU_SELECT_ALL: 'menu:selectAll',
  MENU_FIND: 'menu:find',

  TEAM_MEMORIES_CHANGED: 'team-memory:changed',
  AUTH_CHANGED: 'auth:changed',
  WEB_HANDOFF_RESOLVED: 'web-handoff:resolved',
  ANALYTICS_TRACK_UI: 'analytics:trackUi',
  TELEMETRY_EXPORT_SPANS: 'telemetry:exportSpans',
  TELEMETRY_FLUSH_SPANS: 'telemetry:flushSpans',
  RENDERER_SMOKE_BEACON: 'smoke:rendererBeacon',

  ANNOUNCEMENT_SHOW: 'announcement:show',
  ANNOUNCEMENT_REQUEST_CURRENT: 'announcement:requestCurrent',
  ANNOUNCEMENT_ACK: 'announcement:ack',
  AUTOMATION_ENABLED_CHANGED: 'automation:enabledChanged',
} as const;

/** Two keys on one channel would hand one operation's messages to another's handler. */
export function assertUniqueIpcChannels(channels: Iterable<readonly [key: string, channel: string]>): void {
  // Groups the pairs by channel, the second element, and keeps the groups with more than one
  // entry. For `A: 'x:one', B: 'x:two', C: 'x:one'` the groups are `x:one` with A and C, and
  // `x:two` with B; the filter drops the latter and the text becomes `"x:one" <- A, C`. A `Map`
  // keeps the order in which channels first appear, and each group the order of its entries, so
  // the message follows the table. Channels are compared as exact strings, so `file:read` and
  // `session-file:read` do not clash. `Map.groupBy` needs a runtime that has it.
  const duplicates = [...Map.groupBy(channels, ([, channel]) => channel)]
    .filter(([, entries]) => entries.length > 1)
    .map(([channel, entries]) => `"${channel}" <- ${entries.map(([key]) => key).join(', ')}`);
  // Throws only after the whole table has been searched, so one error names all the clashes,
  // divided by semicolons, and they can be cleared in one go. A table without clashes, or an empty
  // one, returns silently. The compiler does not object to two keys with the same string, so a
  // clash comes to light only when this runs; a new channel is covered without further work,
  // because the test passes in the entire table.
  if (duplicates.length > 0)
    throw new Error(`Duplicate IPC channel values detected: ${duplicates.join('; ')}`);
}
