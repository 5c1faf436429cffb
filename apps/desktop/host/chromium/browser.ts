/*
 * Turns the browser process into a set of application windows, using the DevTools root session.
 * `start` switches on target discovery, by which a new window is recognised, and request
 * interception, by which its page is served. Opening a window leads from a random blank address,
 * through the target event that shows this address, to an `AppWindow` kept by target id. Later
 * events and document requests look the window up there.
 */
import { randomUUID } from 'node:crypto';
import { isSamePage } from '../page-server';
import { AppWindow } from './app-window';
import type { BrowserProcess } from './browser-process';
import type { Session } from './devtools-pipe';
import type { PausedRequest, TargetInfo } from './protocol';

/** A secure context that no server can ever hold. Its requests are answered in this process. */
export const PAGE_ORIGIN = 'https://ostral.invalid';

/** A new window starts here, so that its page's scripts can be installed before the page loads. */
const BLANK_URL = `${PAGE_ORIGIN}/blank`;
const BLANK_PAGE = '<!doctype html><meta name="color-scheme" content="light dark"><title>Ostral</title>';
const OPEN_WINDOW_TIMEOUT_MS = 60_000;

interface BlankWindow {
  targetId: string;
  windowId: number;
  session: Session;
}

/** Opens the application's windows, serves them their pages, and keeps everything else out of them. */
export class Browser {
  readonly root: Session;
  product = '';
  readonly #windows = new Map<string, AppWindow>();
  /**
   * Keyed by the full blank address, random query included, for as long as the window is awaited.
   */
  readonly #awaited = new Map<string, (targetId: string) => void>();
  readonly #ownTargets = new Set<string>();
  /**
   * Kept until the target is destroyed, so that its requests are refused while it is still
   * closing.
   */
  readonly #strayTargets = new Set<string>();
  /**
   * Learned from a claimed window. Targets of other contexts are left open.
   */
  #profileContextId: string | undefined;
  #earlyWindow: Promise<BlankWindow> | undefined;

  constructor(
    private readonly process: BrowserProcess,
    private readonly respond: (request: Request) => Promise<Response>,
    /** Told the address of each page that no page here opened. */
    private readonly onOutsidePage: (url: string) => void,
  ) {
    this.root = process.pipe.root;
    this.root.on('Fetch.requestPaused', (paused) => void this.#intercept(paused));
    this.root.on('Target.targetCreated', ({ targetInfo }) => this.#inspect(targetInfo));
    this.root.on('Target.targetInfoChanged', ({ targetInfo }) => this.#inspect(targetInfo));
    this.root.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
      this.#windows.get(targetId)?.emit('crashed', { reason: status, exitCode: errorCode }),
    );
    this.root.on('Target.targetDestroyed', ({ targetId }) => {
      // Emitted before the deletion below, which removes the entry needed to find the window.
      this.#windows.get(targetId)?.emit('closed');
      for (const known of [this.#windows, this.#ownTargets, this.#strayTargets]) known.delete(targetId);
    });
  }

  async start(): Promise<void> {
    // Interception covers requests of any type to the page origin, but only documents from
    // elsewhere.
    const [{ product }] = await Promise.all([
      this.root.send('Browser.getVersion'),
      this.root.send('Target.setDiscoverTargets', { discover: true }),
      this.root.send('Fetch.enable', {
        patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: '*', resourceType: 'Document' }],
      }),
      this.root.send('Browser.grantPermissions', {
        origin: PAGE_ORIGIN,
        permissions: ['notifications', 'clipboardReadWrite', 'clipboardSanitizedWrite', 'audioCapture'],
      }),
    ]);
    this.product = product;
  }

  /** A window takes the browser a good while. This one is on its way by the time `openWindow` is called. */
  openNextWindowEarly(): void {
    this.#earlyWindow = this.#openBlankWindow();
    // Whoever takes the window meets the failure.
    this.#earlyWindow.catch(() => {});
  }

  /** A blank window that may go on to `pageUrl`. */
  async openWindow(pageUrl: string): Promise<AppWindow> {
    const blank = this.#earlyWindow ?? this.#openBlankWindow();
    // Cleared before the `await`, so that a second call in the meantime opens a window of its own.
    this.#earlyWindow = undefined;
    const { targetId, windowId, session } = await blank;
    const window = new AppWindow(this.root, session, targetId, windowId, pageUrl);
    // From here on, document requests of this target are held to `pageUrl`, so the entry must
    // exist before the caller navigates.
    this.#windows.set(targetId, window);
    return window;
  }

  async #openBlankWindow(): Promise<BlankWindow> {
    const targetId = await this.#requestTarget();
    const [session, { windowId }] = await Promise.all([
      this.process.pipe.attach(targetId),
      this.root.send('Browser.getWindowForTarget', { targetId }),
    ]);
    return { targetId, windowId, session };
  }

  async #requestTarget(): Promise<string> {
    // The random part tells apart windows requested at the same time.
    const url = `${BLANK_URL}?${randomUUID()}`;
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    const timer = setTimeout(() => reject(new Error('The browser opened no window')), OPEN_WINDOW_TIMEOUT_MS);
    // Registered before the launch, because a target that shows up unclaimed can be closed as a
    // stray.
    this.#awaited.set(url, resolve);
    this.process.requestAppWindow(url, reject);
    try {
      return await promise;
    } finally {
      clearTimeout(timer);
      // Runs on success, timeout and launch failure alike, so no address stays claimable.
      this.#awaited.delete(url);
    }
  }

  /** Claims the windows that were asked for, and closes the pop-ups and tabs that were not. */
  #inspect({ targetId, type, url, openerId, browserContextId }: TargetInfo): void {
    // Developer tools are pages too, and would otherwise be closed as soon as `toggleDevTools`
    // opened them.
    if (type !== 'page' || this.#ownTargets.has(targetId) || url.startsWith('devtools:')) return;
    const claim = this.#awaited.get(url);
    if (claim) {
      this.#ownTargets.add(targetId);
      this.#profileContextId = browserContextId;
      claim(targetId);
      return;
    }
    // A target without an opener can appear before its address is known, so the decision waits for
    // the next change of its info. A pop-up has an opener and is closed even while blank.
    const undecided = !openerId && (url === '' || url === 'about:blank');
    if (undecided || browserContextId !== this.#profileContextId) return;
    // The set makes the report happen once, although each change of address leads here again.
    // Pop-ups are closed without a report.
    if (!openerId && !this.#strayTargets.has(targetId)) this.onOutsidePage(url);
    this.#strayTargets.add(targetId);
    this.root.post('Target.closeTarget', { targetId });
  }

  async #intercept({ requestId, frameId, resourceType, request }: PausedRequest): Promise<void> {
    const { url, method, headers, postData } = request;
    // The main frame's id equals the target's id, so a document in an embedded frame finds no
    // window and is not held to `pageUrl`.
    const window = resourceType === 'Document' ? this.#windows.get(frameId) : undefined;
    const isBlank = isSamePage(url, BLANK_URL);
    // A window may request the blank page or its own page. Any other document is aborted and
    // reported, so the window stays on what it shows.
    if (this.#strayTargets.has(frameId) || (window && !isBlank && !isSamePage(url, window.pageUrl))) {
      this.root.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      window?.emit('navigationRefused', url);
      return;
    }
    // Documents from other origins that get this far, such as those of embedded frames, load from
    // the network as usual.
    if (!url.startsWith(`${PAGE_ORIGIN}/`)) return this.root.post('Fetch.continueRequest', { requestId });
    try {
      const response = isBlank
        ? new Response(BLANK_PAGE, { headers: { 'Content-Type': 'text/html' } })
        : await this.respond(new Request(url, { method, headers, body: postData }));
      // A response of 404, for example, is reported here and still delivered below, so the window
      // shows its body.
      if (response.status >= 400) window?.emit('loadFailed', { code: response.status, description: url });
      this.root.post('Fetch.fulfillRequest', {
        requestId,
        responseCode: response.status,
        responseHeaders: [...response.headers].map(([name, value]) => ({ name, value })),
        body: Buffer.from(await response.arrayBuffer()).toString('base64'),
      });
    } catch {
      // A paused request waits until it is answered, so a failure of `respond` has to end it
      // explicitly.
      this.root.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
  }
}
