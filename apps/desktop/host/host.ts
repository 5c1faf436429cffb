import type { AppFacet, ApplicationsFolderFacet, DeepLinksFacet } from './facets/app';
import type { ChannelRegistry } from './facets/channels';
import type { DialogsFacet } from './facets/dialogs';
import type { AppearanceFacet, DisplaysFacet } from './facets/displays';
import type { FloatingWindowsFacet } from './facets/floating-windows';
import type { MenusFacet } from './facets/menus';
import type { BadgeFacet, DockFacet, NotificationsFacet } from './facets/notifications';
import type { PowerFacet, PowerMonitorFacet } from './facets/power';
import type { CaptureFacet, DevicesFacet, PrivacyFacet } from './facets/privacy';
import type { FileDragFacet, ShellFacet, ThumbnailsFacet } from './facets/shell';
import type { UpdatesFacet } from './facets/updates';
import type { WindowReaderFacet } from './facets/window-reader';
import type { WindowsFacet } from './facets/windows';

/**
 * Everything the main process asks of a desktop shell. An optional facet is absent where the host or the
 * operating system cannot offer it: callers say so or do without. Only `app`, `channels`, `deepLinks` and
 * `updates` may be used before `app.whenReady()` has resolved.
 */
export interface Host {
  readonly app: AppFacet;
  readonly channels: ChannelRegistry;
  readonly windows: WindowsFacet;
  readonly dialogs: DialogsFacet;
  readonly shell: ShellFacet;
  readonly appearance: AppearanceFacet;
  readonly displays: DisplaysFacet;
  readonly power: PowerFacet;
  readonly thumbnails: ThumbnailsFacet;
  readonly notifications: NotificationsFacet;
  readonly deepLinks?: DeepLinksFacet;
  readonly menus?: MenusFacet;
  readonly badge?: BadgeFacet;
  readonly fileDrag?: FileDragFacet;
  readonly powerMonitor?: PowerMonitorFacet;
  readonly devices?: DevicesFacet;
  readonly capture?: CaptureFacet;
  readonly updates?: UpdatesFacet;
  /** The facets below exist on macOS only. */
  readonly dock?: DockFacet;
  readonly privacy?: PrivacyFacet;
  readonly floatingWindows?: FloatingWindowsFacet;
  readonly windowReader?: WindowReaderFacet;
  readonly applicationsFolder?: ApplicationsFolderFacet;
}
