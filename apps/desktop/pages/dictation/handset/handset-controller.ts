/*
 * Holds the window-wide handset state and decides what a press means. A press first answers a
 * visible greeting; otherwise it goes to the composer registered last, or opens a new chat when
 * there is none. The greeting moves from hidden to visible to dismissing and back to hidden, while
 * a separate flag tells the newly opened chat to start listening. Phase and connection sit in a
 * store so that components redraw with them; the rest is plain module state.
 */
import { create } from 'zustand';
import { rpc } from '../../bridge-client/requests';

export interface HandsetDictationControls {
  isDictating(): boolean;
  startDictation(): void;
  stopAndSend(): void;
  abortDictation(): void;
}

type PopHandsetActivationPhase = 'hidden' | 'visible' | 'dismissing';

const useHandsetStore = create<{ phase: PopHandsetActivationPhase; connected: boolean }>(() => ({
  phase: 'hidden',
  connected: false,
}));

/** The composers on screen; the handset drives the one that came last. */
let registered: HandsetDictationControls[] = [];
const anchors = new Set<Element>();
let openNewChat: (() => unknown) | undefined;
let isAutoStartPending = false;

const activeControls = () => registered.at(-1);

/**
 * Moves only if the phase is still the expected one, and reports whether it did. Late or repeated
 * calls thus change nothing.
 */
function movePhase(from: PopHandsetActivationPhase, to: PopHandsetActivationPhase): boolean {
  if (useHandsetStore.getState().phase !== from) return false;
  useHandsetStore.setState({ phase: to });
  return true;
}

function hideHandsetActivation(): void {
  useHandsetStore.setState({ phase: 'hidden' });
}

/** Returns the removal of these controls, which hands the handset back to the composer before them. */
export function registerHandsetControls(controls: HandsetDictationControls): () => void {
  registered.push(controls);
  return () => {
    // Checked before the removal, while these controls can still be the last entry. Removing an
    // older composer leaves the greeting alone.
    if (activeControls() === controls) hideHandsetActivation();
    registered = registered.filter((other) => other !== controls);
  };
}

export function setHandsetNewChatHandler(handler: () => unknown): void {
  openNewChat = handler;
}

export function isHandsetAutoStartPending(): boolean {
  return isAutoStartPending;
}

/** True once after the handset opened a chat that should start listening. */
export function takeHandsetAutoStart(): boolean {
  const wasPending = isAutoStartPending;
  isAutoStartPending = false;
  return wasPending;
}

function openListeningChat(): void {
  // Set before the handler runs, so a pane that mounts during the call already sees it.
  isAutoStartPending = true;
  openNewChat?.();
}

export function handleHandsetSinglePress(): void {
  if (acceptHandsetActivation()) return;
  const controls = activeControls();
  if (!controls) openListeningChat();
  else if (controls.isDictating()) controls.stopAndSend();
  else controls.startDictation();
}

export function handleHandsetDoublePress(): void {
  if (acceptHandsetActivation()) return;
  const controls = activeControls();
  // The running dictation is dropped first, so its words are not sent when the new chat opens.
  if (controls?.isDictating()) controls.abortDictation();
  openListeningChat();
}

export function isHandsetConnected(): boolean {
  return useHandsetStore.getState().connected;
}

export function setHandsetConnected(connected: boolean): void {
  // Repeated reports of the same state stop here, so the RPC goes out only on a change.
  if (connected === isHandsetConnected()) return;
  useHandsetStore.setState({ connected });
  if (!connected) hideHandsetActivation();
  rpc('popPhone.setConnected', { connected }).catch((error) =>
    console.warn('[pop-phone-bridge] popPhone.setConnected failed:', error),
  );
}

export function useHandsetConnected(): boolean {
  return useHandsetStore((state) => state.connected);
}

export function useHandsetActivationPhase(): PopHandsetActivationPhase {
  return useHandsetStore((state) => state.phase);
}

export function showHandsetActivation(): void {
  // Comparing with false also rules out undefined: without a composer there is nothing to greet
  // for.
  if (activeControls()?.isDictating() === false) movePhase('hidden', 'visible');
}

export function dismissHandsetActivation(): boolean {
  return movePhase('visible', 'dismissing');
}

export function acceptHandsetActivation(): boolean {
  // Leaving the visible phase claims the greeting, so a second click or press during the fly-away
  // does not start dictation again.
  if (!dismissHandsetActivation()) return false;
  const controls = activeControls();
  if (controls && !controls.isDictating()) controls.startDictation();
  return true;
}

export function finishHandsetActivationDismiss(): void {
  movePhase('dismissing', 'hidden');
}

/** A ref callback for the element to which the overlay's picture flies. */
export function setHandsetActivationAnchor(element: Element | null): (() => void) | undefined {
  if (!element) return undefined;
  anchors.add(element);
  return () => void anchors.delete(element);
}

export function getHandsetActivationAnchorRect(): DOMRect | undefined {
  // A Set keeps insertion order, so this is the anchor added last, measured at the time of the
  // call.
  return [...anchors].at(-1)?.getBoundingClientRect();
}
