/*
 * Connects pages to the host: two URL schemes serve pages and thumbnails, and two carriers bring
 * requests and messages to the channel hub. The channel name travels as an argument, so one
 * handler per carrier is enough for all channels.
 */
import { app, type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, protocol } from 'electron';
import type { ChannelHub } from '../channel-hub';
import type { PageServer } from '../page-server';
import { MESSAGE_CARRIER, REQUEST_CARRIER } from './carriers';

const PAGE_SCHEME = 'ostral-page';
const THUMBNAIL_SCHEME = 'thumbnail';
export const PAGE_ORIGIN = `${PAGE_SCHEME}://app`;

function isFromOwnPage({ sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent): boolean {
  // A frame embedded in a page fails the first test, and a main frame that shows another origin
  // fails the second.
  return senderFrame === sender.mainFrame && senderFrame.origin === PAGE_ORIGIN;
}

/** Must run before the application is ready, which is when schemes are declared. */
export function servePages(pages: PageServer, channels: ChannelHub): void {
  // The standard privilege gives a scheme real origins and relative URLs, which the comparison
  // with PAGE_ORIGIN relies on.
  const privileges = { standard: true, secure: true, supportFetchAPI: true, stream: true };
  protocol.registerSchemesAsPrivileged(
    [PAGE_SCHEME, THUMBNAIL_SCHEME].map((scheme) => ({ scheme, privileges })),
  );
  void app.whenReady().then(() => {
    protocol.handle(PAGE_SCHEME, (request) => pages.respond(request));
    protocol.handle(THUMBNAIL_SCHEME, (request) => pages.respondWithThumbnail(request.url));
  });

  // A refusal is an ordinary answer with an error field, because the page is waiting for a reply.
  // A refused message below is dropped, as it has none.
  ipcMain.handle(REQUEST_CARRIER, (event, channel: string, args: unknown[]) =>
    isFromOwnPage(event) ? channels.answer({ id: event.sender.id }, channel, args) : { error: 'Not allowed' },
  );
  ipcMain.on(MESSAGE_CARRIER, (event, channel: string, args: unknown[]) => {
    if (isFromOwnPage(event)) channels.deliver({ id: event.sender.id }, channel, args);
  });
}
