/*
 * Shows a dialog as a page in its own browser window and serves the requests that page makes. show
 * opens the window under a random token, registers the calls for that token and waits for an
 * answer; respond finds the calls by the token in the request path and runs the one named after
 * it. The page's 'answer' call settles the promise that show is waiting on, after which the token
 * is forgotten and the window closed.
 */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { HOST_DIALOG_PATH_PREFIX, type HostDialog, type HostDialogCalls } from '@ostral/contract/host-dialog';
import type { Rectangle } from '@ostral/contract/rectangle';
import { z } from 'zod';
import { pageUrl } from '../../page-server';
import { type Browser, PAGE_ORIGIN } from '../browser';
import { kindOf, listFolder, resolveTyped } from './folder-listing';

type DialogAnswer = HostDialogCalls['answer']['params'];
type Calls = {
  [Name in keyof HostDialogCalls]: (params: unknown) => Promise<HostDialogCalls[Name]['result']>;
};

const MESSAGE_BOX_SIZE = { width: 480, height: 260 };
const FILE_PICKER_SIZE = { width: 720, height: 540 };

const Folder = z.object({ folder: z.string() });
const Entry = Folder.extend({ name: z.string() });
const Answer = z.union([z.number(), z.array(z.string()), z.null()]);

function createCalls(dialog: HostDialog, settle: (answer: DialogAnswer) => void): Calls {
  return {
    // The page's address holds only the token, so this is how it learns what to show.
    describe: async () => dialog,
    list: (params) => listFolder(Folder.parse(params).folder),
    async createFolder(params) {
      const { folder, name } = Entry.parse(params);
      const path = resolveTyped(folder, name);
      // With recursive, missing parents are created too and a folder that already exists is no
      // error.
      await mkdir(path, { recursive: true });
      return listFolder(path);
    },
    async locate(params) {
      const { folder, name } = Entry.parse(params);
      const path = resolveTyped(folder, name);
      return { path, is: await kindOf(path) };
    },
    async answer(params) {
      // An answer of the wrong shape throws before settle, so the dialog stays open and the page
      // receives the error.
      settle(Answer.parse(params));
      return null;
    },
  };
}

/** Dialogs that the host draws itself, each in a window of its own. Only that window knows its token. */
export class DialogWindows {
  readonly #open = new Map<string, Calls>();

  constructor(private readonly getBrowser: () => Browser) {}

  /** Opens the dialog in the middle of `area`. Closing its window answers null. */
  async show(dialog: HostDialog, area: Rectangle): Promise<DialogAnswer> {
    const token = randomUUID();
    const { width, height } = 'messageBox' in dialog ? MESSAGE_BOX_SIZE : FILE_PICKER_SIZE;
    const { promise, resolve } = Promise.withResolvers<DialogAnswer>();
    const window = await this.getBrowser().openWindow(
      pageUrl(PAGE_ORIGIN, { name: 'host-dialog', query: { token } }),
    );
    // Registered before the navigation below, so that the page's first request finds its calls.
    this.#open.set(token, createCalls(dialog, resolve));
    // Only the first resolve counts: a window that closes after the answer does not turn it into
    // null.
    for (const event of ['closed', 'crashed', 'loadFailed'] as const) window.on(event, () => resolve(null));
    // For a message box in an area of 1920 by 1080 at 0, 0 this gives x = (1920 - 480) / 2 = 720
    // and y = (1080 - 260) / 2 = 410.
    window.setBounds({
      x: area.x + (area.width - width) / 2,
      y: area.y + (area.height - height) / 2,
      width,
      height,
    });
    window.session.post('Page.navigate', { url: window.pageUrl });
    try {
      return await promise;
    } finally {
      this.#open.delete(token);
      window.close();
    }
  }

  /** Undefined for a request that is not a dialog's. */
  async respond(request: Request): Promise<Response | undefined> {
    const { pathname } = new URL(request.url);
    if (request.method !== 'POST' || !pathname.startsWith(HOST_DIALOG_PATH_PREFIX)) return undefined;
    const [token = '', name] = pathname.slice(HOST_DIALOG_PATH_PREFIX.length).split('/');
    // Searching the entries matches only the object's own calls, so an inherited name such as
    // toString gets the 404 below, as an unknown token does.
    const call = Object.entries(this.#open.get(token) ?? {}).find(([each]) => each === name)?.[1];
    if (!call) return new Response('This dialog has closed.', { status: 404 });
    try {
      return Response.json(await call(await request.json()));
    } catch (error) {
      return new Response(error instanceof Error ? error.message : String(error), { status: 400 });
    }
  }
}
