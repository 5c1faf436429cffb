// The part of the DevTools protocol that this host speaks.

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/**
 * Position, size and state of a browser window. A reading has all five fields, while
 * `Browser.setWindowBounds` accepts a part of them. The browser refuses a minimized, maximized or
 * fullscreen state that comes together with a position or size, so those need separate calls.
 */
export interface WindowBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: WindowState;
}

/**
 * Describes something the browser can attach to, such as a page. For a page, `targetId` is also
 * the id of its top frame, which is why the page guard and the page link compare frame ids with
 * it.
 */
export interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  /**
   * Absent when no other target opened this one.
   */
  openerId?: string;
  browserContextId?: string;
}

/**
 * The plain fields cover the whole screen, the `avail` ones what taskbars and docks leave free: a
 * 1080 high screen with a 40 high taskbar has an `availHeight` of 1040. `left` and `top` can be
 * negative for a screen beside the primary one.
 */
export interface ScreenInfo {
  id: string;
  isPrimary: boolean;
  left: number;
  top: number;
  width: number;
  height: number;
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
}

/**
 * The browser holds this request until its `requestId` goes back in `Fetch.continueRequest`,
 * `Fetch.failRequest` or `Fetch.fulfillRequest`. One left unanswered keeps its load waiting.
 */
export interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  request: { url: string; method: string; headers: Record<string, string>; postData?: string };
}

/**
 * Each key is a method's name on the wire, its parameter the params and its return type the
 * result, with void where there is nothing to read. Literal types narrow a parameter to the one
 * value in use here.
 */
export interface Commands {
  'Browser.close'(): void;
  'Browser.getVersion'(): { product: string };
  'Browser.getWindowBounds'(params: { windowId: number }): { bounds: WindowBounds };
  'Browser.getWindowForTarget'(params: { targetId: string }): { windowId: number; bounds: WindowBounds };
  'Browser.grantPermissions'(params: { origin: string; permissions: string[] }): void;
  'Browser.setDownloadBehavior'(params: {
    /**
     * Files are named after the download's guid, which is how `saveDownloads` finds them.
     */
    behavior: 'allowAndName';
    downloadPath: string;
    /**
     * Without this the two download events below do not arrive, and no download would leave the
     * staging folder.
     */
    eventsEnabled: true;
  }): void;
  'Browser.setWindowBounds'(params: { windowId: number; bounds: Partial<WindowBounds> }): void;
  'Emulation.clearDeviceMetricsOverride'(): void;
  'Emulation.getScreenInfos'(): { screenInfos: ScreenInfo[] };
  'Emulation.setDeviceMetricsOverride'(params: {
    width: number;
    height: number;
    deviceScaleFactor: number;
    mobile: false;
    scale: number;
  }): void;
  'Fetch.continueRequest'(params: { requestId: string }): void;
  'Fetch.enable'(params: { patterns: { urlPattern: string; resourceType?: string }[] }): void;
  'Fetch.failRequest'(params: { requestId: string; errorReason: 'Aborted' }): void;
  'Fetch.fulfillRequest'(params: {
    requestId: string;
    responseCode: number;
    /**
     * A list rather than a record, so that one header name can occur twice.
     */
    responseHeaders: { name: string; value: string }[];
    /**
     * Base64, since the protocol's JSON cannot carry raw bytes.
     */
    body: string;
  }): void;
  'Input.dispatchKeyEvent'(params: { type: 'rawKeyDown'; commands: string[] }): void;
  'Page.addScriptToEvaluateOnNewDocument'(params: { source: string; worldName?: string }): void;
  'Page.bringToFront'(): void;
  'Page.enable'(): void;
  'Page.handleJavaScriptDialog'(params: { accept: boolean }): void;
  'Page.navigate'(params: { url: string }): void;
  'Page.reload'(): void;
  'Page.resetNavigationHistory'(): void;
  'Runtime.addBinding'(params: { name: string; executionContextName: string }): void;
  'Runtime.callFunctionOn'(params: {
    functionDeclaration: string;
    executionContextId: number;
    /**
     * Values travel as JSON, so binary data has to be encoded as text before it is passed.
     */
    arguments: { value: unknown }[];
  }): void;
  'Runtime.enable'(): void;
  'Runtime.evaluate'(params: { expression: string; userGesture: boolean }): void;
  'Target.attachToTarget'(params: { targetId: string; flatten: true }): { sessionId: string };
  'Target.closeTarget'(params: { targetId: string }): void;
  'Target.getDevToolsTarget'(params: { targetId: string }): { targetId?: string };
  'Target.openDevTools'(params: { targetId: string }): void;
  'Target.setDiscoverTargets'(params: { discover: true }): void;
}

/**
 * Each entry is the tuple of arguments that a listener receives. A payload typed unknown is one
 * that nothing should read.
 */
export interface ProtocolEvents {
  'Browser.downloadProgress': [{ guid: string; state: 'inProgress' | 'completed' | 'canceled' }];
  'Browser.downloadWillBegin': [{ guid: string; suggestedFilename: string }];
  'Fetch.requestPaused': [PausedRequest];
  'Page.frameNavigated': [{ frame: { id: string; url: string } }];
  'Page.frameRequestedNavigation': [{ frameId: string; url: string; disposition: string }];
  'Page.frameStartedNavigating': [{ frameId: string; url: string; navigationType: string }];
  'Page.frameStoppedLoading': [{ frameId: string }];
  'Page.javascriptDialogOpening': [{ type: string }];
  'Page.loadEventFired': [unknown];
  'Page.windowOpen': [{ url: string }];
  'Runtime.bindingCalled': [{ name: string; payload: string; executionContextId: number }];
  'Runtime.executionContextCreated': [
    {
      context: {
        id: number;
        name: string;
        origin: string;
        /**
         * `isDefault` tells the page's own script context from an isolated world in the same
         * frame; `PageLink` takes the origin from the first and the context id from the second.
         */
        auxData?: { frameId?: string; isDefault?: boolean };
      };
    },
  ];
  'Runtime.executionContextsCleared': [unknown];
  'Target.detachedFromTarget': [{ sessionId: string }];
  'Target.targetCrashed': [{ targetId: string; status: string; errorCode: number }];
  'Target.targetCreated': [{ targetInfo: TargetInfo }];
  'Target.targetDestroyed': [{ targetId: string }];
  'Target.targetInfoChanged': [{ targetInfo: TargetInfo }];
}
