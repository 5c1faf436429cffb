/*
 * Tracks which of three page zones has the focus and moves it between them, by id or round a fixed
 * ring. Zones register themselves through `useFocusZone`; `focusZone` then runs the blur and focus
 * callbacks, publishes the new state to React and, if asked, moves the document's focus. The
 * current zone is held twice, in a closure for the operations and in React state for rendering,
 * and `focusZone` is the one place that changes either.
 */
import {
  createContext,
  type ReactNode,
  type RefObject,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useLatest } from '../ui/use-latest';

const ZONE_ORDER = ['sidebar', 'session-list', 'chat'] as const;

export type FocusZoneId = (typeof ZONE_ORDER)[number];
type FocusIntent = 'programmatic' | 'keyboard' | 'click';

interface FocusZoneOptions {
  intent?: FocusIntent;
  /** Whether the document's focus moves too. By default it does, unless the intent is "click". */
  moveFocus?: boolean;
}

interface ZoneCallbacks {
  /** Puts the focus on the zone's preferred element. Without it the zone's own element takes the focus. */
  focusFirst?: () => void;
  onFocus?: () => void;
  onBlur?: () => void;
}

interface ZoneRegistration extends ZoneCallbacks {
  id: FocusZoneId;
  ref: RefObject<HTMLElement | null>;
}

interface FocusState {
  zone: FocusZoneId | null;
  intent: FocusIntent | null;
  shouldMoveDOMFocus: boolean;
}

function createZoneOperations(setState: (update: (state: FocusState) => FocusState) => void) {
  const zones = new Map<FocusZoneId, ZoneRegistration>();
  // The operations read this at once, without waiting for a render, so two calls of
  // `focusNextZone` in a row can move two zones on.
  let current: FocusZoneId | null = null;

  function focusZone(
    id: FocusZoneId,
    { intent = 'programmatic', moveFocus = intent !== 'click' }: FocusZoneOptions = {},
  ): void {
    const zone = zones.get(id);
    if (!zone) return;
    // Focusing the current zone again runs neither callback, but still publishes the intent and
    // can move the document's focus.
    if (id !== current) {
      if (current) zones.get(current)?.onBlur?.();
      zone.onFocus?.();
    }
    // Set before the document's focus moves, so a focus handler that calls `focusZone` for the
    // same zone does not run `onFocus` twice.
    current = id;
    setState(() => ({ zone: id, intent, shouldMoveDOMFocus: moveFocus }));
    if (!moveFocus) return;
    if (zone.focusFirst) zone.focusFirst();
    else zone.ref.current?.focus();
    setTimeout(() => setState((state) => ({ ...state, shouldMoveDOMFocus: false })));
  }

  function step(direction: 1 | -1): void {
    const first = direction === 1 ? 0 : -1;
    // `%` keeps the sign and `at` counts negatives from the end: back from the sidebar gives (0 -
    // 1) % 3 = -1, the chat; on from the chat gives (2 + 1) % 3 = 0, the sidebar. With no current
    // zone, a step forward starts at the first and a step back at the last.
    const next = ZONE_ORDER.at(
      current ? (ZONE_ORDER.indexOf(current) + direction) % ZONE_ORDER.length : first,
    );
    if (next) focusZone(next, { intent: 'keyboard' });
  }

  return {
    registerZone: (zone: ZoneRegistration) => void zones.set(zone.id, zone),
    unregisterZone: (id: FocusZoneId) => void zones.delete(id),
    focusZone,
    focusNextZone: () => step(1),
    focusPreviousZone: () => step(-1),
    isZoneFocused: (id: FocusZoneId) => id === current,
  };
}

type FocusContextValue = ReturnType<typeof createZoneOperations> & {
  currentZone: FocusZoneId | null;
  focusState: FocusState;
};

const FocusContext = createContext<FocusContextValue | null>(null);

export function FocusProvider({ children }: { children: ReactNode }) {
  const [focusState, setFocusState] = useState<FocusState>({
    zone: null,
    intent: null,
    shouldMoveDOMFocus: false,
  });
  // Built once, so the operations keep their identity and a focus change does not make the zones
  // register again.
  const [operations] = useState(() => createZoneOperations(setFocusState));
  const value = useMemo(
    () => ({ ...operations, focusState, currentZone: focusState.zone }),
    [operations, focusState],
  );
  return <FocusContext value={value}>{children}</FocusContext>;
}

export function useFocusContext(): FocusContextValue {
  const context = useContext(FocusContext);
  if (!context) throw new Error('useFocusContext must be used within a FocusProvider');
  return context;
}

/** Registers a zone while mounted. Give its outer element `zoneRef` and `data-focus-zone={zoneId}`. */
export function useFocusZone<Zone extends HTMLElement = HTMLDivElement>({
  zoneId,
  ...callbacks
}: ZoneCallbacks & { zoneId: FocusZoneId }) {
  const { registerZone, unregisterZone, focusZone, focusState } = useFocusContext();
  const zoneRef = useRef<Zone>(null);
  const latest = useLatest(callbacks);

  useEffect(() => {
    // The wrappers read the newest callbacks at call time. Whether `focusFirst` exists is settled
    // on registration, because `focusZone` focuses the zone's element when it is missing.
    registerZone({
      id: zoneId,
      ref: zoneRef,
      focusFirst: latest.current.focusFirst && (() => latest.current.focusFirst?.()),
      onFocus: () => latest.current.onFocus?.(),
      onBlur: () => latest.current.onBlur?.(),
    });
    return () => unregisterZone(zoneId);
  }, [zoneId, registerZone, unregisterZone, latest]);

  const isFocused = focusState.zone === zoneId;
  return {
    zoneRef,
    isFocused,
    shouldMoveDOMFocus: isFocused && focusState.shouldMoveDOMFocus,
    intent: isFocused ? focusState.intent : null,
    focus: useCallback((options?: FocusZoneOptions) => focusZone(zoneId, options), [focusZone, zoneId]),
  };
}
