/*
 * Gives the types of what travels between the pages and the main process, in three tables:
 * requests with an answer, one-way messages from a page, and events pushed to it. The bridge's
 * member factories take a key, find the channel name in `IPC_CHANNELS` and the types here, so a
 * key must stand in both places. Nothing here exists at run time, so a handler that answers
 * something else is not caught by these types alone.
 */
import type { AuthStatus } from '@ostral/core/account/auth-status';
import type { CredentialHealthStatus } from '@ostral/core/account/credential-health';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { HeartbeatState } from '@ostral/core/heartbeat/heartbeat-state';
import type { TrustedGithubPlannerStreamEvent } from '@ostral/core/local-mcp/github-install';
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { Announcement } from './announcement';
import type { IpcRequest, IpcResponse } from './envelope';
import type { FloatingSpriteConfig, FloatingSpriteLayout } from './floating-sprite';
import type { GitBashPathOutcome, GitBashStatus } from './git-bash';
import type { FileSearchResult, FileStats, PickedFile } from './local-files';
import type {
  AutomationEnabledChange,
  BadgeDrawRequest,
  IntegrationConnectResolved,
  WebHandoffFailure,
} from './pushed-events';
import type { Rectangle } from './rectangle';
import type { UiEvent } from './ui-event';
import type { UpdateInfo, UpdateInstallOutcome } from './update-info';
import type { WindowContext } from './window-context';

/** What a page sends on each request channel, and what it is answered. */
interface Requests {
  /**
   * Carries all RPC methods. A method that fails still answers, with an envelope whose `ok` is
   * false.
   */
  IPC(request: IpcRequest): IpcResponse;

  GET_WINDOW_CONTEXT(): WindowContext;
  GET_WINDOW_MODE(): 'main';
  OPEN_WORKSPACE(workspaceId: string): void;
  /**
   * Answers the same type that `WINDOW_CONTEXT_CHANGED` pushes, so a page can treat both alike.
   */
  SWITCH_WORKSPACE(workspaceId: string): WindowContext;
  SET_WINDOW_ROUTE(route: string): void;
  CLOSE_WINDOW(): void;
  /**
   * With the two below, one of three replies a page can give to `WINDOW_CLOSE_REQUESTED`.
   */
  WINDOW_CONFIRM_CLOSE(): void;
  /** The page used the close request for something else, such as closing a dialog. */
  WINDOW_CANCEL_CLOSE(): void;
  /** The page is still at work on what would be lost. Otherwise it soon counts as one that hangs. */
  WINDOW_DELAY_CLOSE(): void;
  WINDOW_SET_TRAFFIC_LIGHTS(visible: boolean): void;

  READ_FILE(path: string): string;
  /**
   * Compare the answer with null rather than testing its truth: the text of an empty file is `''`,
   * which is falsy too.
   */
  READ_FILE_IF_EXISTS(path: string): string | null;
  READ_FILE_DATA_URL(path: string): string;
  /** A small picture as a data URL; null when none can be made. */
  READ_FILE_THUMBNAIL(path: string): string | null;
  /**
   * JSON has no bytes. Over a text-only transport the wire codec sends them as tagged base64, so
   * the page still receives a `Uint8Array`.
   */
  READ_FILE_BINARY(path: string): Uint8Array;
  READ_FILE_STATS(path: string): FileStats;
  /**
   * Session files are named by chat and `ref` instead of by path. Both are strings, so a swapped
   * pair still compiles; the chat comes first in all of these entries.
   */
  READ_SESSION_FILE(sessionId: string, ref: string): string;
  READ_SESSION_FILE_DATA_URL(sessionId: string, ref: string): string;
  READ_SESSION_FILE_THUMBNAIL(sessionId: string, ref: string): string | null;
  READ_SESSION_FILE_BINARY(sessionId: string, ref: string): Uint8Array;
  READ_SESSION_FILE_STATS(sessionId: string, ref: string): FileStats;
  OPEN_SESSION_FILE(sessionId: string, ref: string): void;
  SHOW_SESSION_FILE_IN_FOLDER(sessionId: string, ref: string): void;
  /** Given a chat, it begins where the agent's latest document of that chat lies. */
  OPEN_FILE_DIALOG(sessionId?: string | null): PickedFile[];
  READ_FILE_ATTACHMENT(handle: string): FileAttachment | null;
  STORE_ATTACHMENT(sessionId: string, attachment: FileAttachment): StoredAttachment;
  GENERATE_THUMBNAIL(keptAs: string, mimeType: string): string | null;
  FS_SEARCH(basePath: string, query: string): FileSearchResult[];
  /**
   * Null is a regular answer, so the page must be able to go on without a folder.
   */
  OPEN_FOLDER_DIALOG(): string | null;

  GET_SYSTEM_THEME(): boolean;
  GET_HOME_DIR(): string;
  IS_DEBUG_MODE(): boolean;

  UPDATE_CHECK(): UpdateInfo;
  UPDATE_DOWNLOAD(): UpdateInfo;
  UPDATE_GET_INFO(): UpdateInfo;
  UPDATE_INSTALL(): UpdateInstallOutcome;
  UPDATE_DISMISS(version: string): void;
  UPDATE_GET_DISMISSED(): string | null;
  UPDATE_CLEAR_CACHE(): void;
  UPDATE_SCHEDULE_IDLE_INSTALL(version: string): void;

  OPEN_URL(url: string): void;
  OPEN_FILE(path: string): void;
  SHOW_IN_FOLDER(path: string): void;

  APP_RESET(): void;
  SHOW_LOGOUT_CONFIRMATION(): boolean;
  /**
   * The names are separate arguments, not one array: two chats are sent as `('Plan', 'Budget')`.
   */
  SHOW_DELETE_SESSION_CONFIRMATION(...sessionNames: string[]): boolean;
  CREDENTIAL_HEALTH_CHECK(): CredentialHealthStatus;

  INTRO_SHOW(): void;
  INTRO_HANDOFF(rectangle: Rectangle): void;

  GET_GIT_BRANCH(folder: string): string | null;
  GITBASH_CHECK(): GitBashStatus;
  GITBASH_BROWSE(): string | null;
  GITBASH_SET_PATH(path: string): GitBashPathOutcome;

  MENU_QUIT(): void;
  MENU_MINIMIZE(): void;
  MENU_MAXIMIZE(): void;
  MENU_ZOOM_IN(): void;
  MENU_ZOOM_OUT(): void;
  MENU_ZOOM_RESET(): void;
  MENU_TOGGLE_DEVTOOLS(): void;
  MENU_UNDO(): void;
  MENU_REDO(): void;
  MENU_CUT(): void;
  MENU_COPY(): void;
  MENU_PASTE(): void;
  MENU_SELECT_ALL(): void;

  ANALYTICS_TRACK_UI(event: UiEvent): void;
  TELEMETRY_FLUSH_SPANS(): void;
  ANNOUNCEMENT_REQUEST_CURRENT(): Announcement | null;
  /**
   * Takes the `id`, the one field that an `Announcement` is sure to have.
   */
  ANNOUNCEMENT_ACK(announcementId: string): void;
}

/** The arguments of each one-way message. */
interface Messages {
  /**
   * Any number of values of any type, unlike the fixed lists below.
   */
  DEBUG_LOG: unknown[];
  START_DRAG: [path: string];
  START_SESSION_FILE_DRAG: [sessionId: string, ref: string];
  /** A JSON array of `SerializedSpan`. */
  TELEMETRY_EXPORT_SPANS: [serializedSpans: string];
  RENDERER_SMOKE_BEACON: [];
}

/** What the main process pushes on each event channel. */
interface Events {
  WINDOW_CONTEXT_CHANGED: [context: WindowContext];
  WINDOW_CLOSE_REQUESTED: [isAppEnding: boolean];
  WINDOW_FOCUS_STATE: [focused: boolean];
  SYSTEM_THEME_CHANGED: [dark: boolean];
  BADGE_DRAW: [request: BadgeDrawRequest];
  /**
   * An empty list means that the callback is called without arguments; the event itself is the
   * news.
   */
  NOTIFICATION_SHOWN: [];

  SESSION_EVENT: [event: SessionEvent];
  SESSION_FILES_CHANGED: [sessionId: string];
  RESOURCE_INVALIDATED: [resource: string];

  UPDATE_AVAILABLE: [info: UpdateInfo];
  UPDATE_DOWNLOAD_PROGRESS: [percent: number];

  MENU_CHECK_FOR_UPDATES: [];
  MENU_NEW_CHAT: [];
  MENU_OPEN_SETTINGS: [];
  MENU_KEYBOARD_SHORTCUTS: [];
  MENU_SHOW_SIGNUP_FLOW: [];
  MENU_TOGGLE_FOCUS_MODE: [];
  MENU_TOGGLE_SIDEBAR: [];
  MENU_FIND: [];

  /**
   * Null can be pushed as well, so a listener must handle it before reading any field.
   */
  ANNOUNCEMENT_SHOW: [announcement: Announcement | null];
  AUTH_CHANGED: [status: AuthStatus];
  WEB_HANDOFF_RESOLVED: [failure: WebHandoffFailure];
  TEAM_MEMORIES_CHANGED: [];
  LOCAL_MCP_TRUSTED_GITHUB_PLANNER_STREAM: [event: TrustedGithubPlannerStreamEvent];
  INTEGRATION_CONNECT_RESOLVED: [outcome: IntegrationConnectResolved];
  AUTOMATION_ENABLED_CHANGED: [change: AutomationEnabledChange];
  HEARTBEAT_STATE: [state: HeartbeatState];
  FLOATING_SPRITE_CONFIG: [config: FloatingSpriteConfig];
  FLOATING_SPRITE_LAYOUT: [layout: FloatingSpriteLayout];
  FLOATING_SPRITE_VISIBILITY: [visible: boolean];
}

/**
 * The factories index `IPC_CHANNELS` with these keys, so a key added here without a channel fails
 * to compile there.
 */
export type RequestKey = keyof Requests;
/**
 * Entries are written as methods so that arguments and answer can be taken apart:
 * `SWITCH_WORKSPACE` gives `[workspaceId: string]` here and `WindowContext` below. The answer is
 * written without a promise, which `request` adds.
 */
export type RequestArgs<Key extends RequestKey> = Parameters<Requests[Key]>;
export type RequestResult<Key extends RequestKey> = ReturnType<Requests[Key]>;

export type MessageKey = keyof Messages;
/**
 * No result type goes with it, because `send` returns nothing to wait for.
 */
export type MessageArgs<Key extends MessageKey> = Messages[Key];

export type EventKey = keyof Events;
/**
 * The list is spread into the callback, so its order is the order of the callback's parameters.
 */
export type EventPayload<Key extends EventKey> = Events[Key];
