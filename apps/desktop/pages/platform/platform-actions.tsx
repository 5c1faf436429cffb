/*
 * Carries the actions that a window offers, such as opening, reading and saving files, down to the
 * components through a React context. A provider sets them and the hook reads them. withPlaces
 * derives a second set for a text whose file names must first be turned into real paths; that set
 * can be handed to a provider further down.
 */
import { createContext, type ReactNode, useContext } from 'react';

/** What a screen may ask of its window. A page can lack any of them; leave out what needs an absent one. */
export interface PlatformActions {
  onOpenFile?: (path: string) => void;
  onOpenUrl?: (url: string) => void;
  onOpenFileExternal?: (path: string) => void;
  onReadFile?: (path: string) => Promise<string>;
  onReadFileBinary?: (path: string) => Promise<Uint8Array>;
  onReadFileDataUrl?: (path: string) => Promise<string>;
  onReadFileStats?: (path: string) => Promise<{ modifiedAt: number }>;
  onRevealInFinder?: (path: string) => void;
  onSaveFileAs?: (path: string) => Promise<{ saved: boolean }>;
  onOpenFolderDialog?: () => Promise<string | null>;
  onSetTrafficLightsVisible?: (visible: boolean) => void;
}

/**
 * Without a provider the set is empty, so each action is absent and no component has to check for
 * the context itself.
 */
const PlatformActionsContext = createContext<PlatformActions>({});

export function PlatformActionsProvider({
  actions,
  children,
}: {
  actions: PlatformActions;
  children: ReactNode;
}) {
  // Every component that reads the context is drawn again when this object changes identity, so
  // callers do well to keep it stable.
  return <PlatformActionsContext value={actions}>{children}</PlatformActionsContext>;
}

export function usePlatformActionsContext(): PlatformActions {
  return useContext(PlatformActionsContext);
}

/** The same for a text that names files in its own way. */
export function withPlaces(outer: PlatformActions, placeOf: (path: string) => string): PlatformActions {
  // An absent action stays undefined instead of becoming a function that does nothing, so a check
  // for its presence still works. If placeOf turns "a.md" into "/work/a.md", onOpenFile("a.md")
  // calls the outer action with "/work/a.md".
  const atPlace = <Result,>(act?: (path: string) => Result) => act && ((path: string) => act(placeOf(path)));
  // The spread passes on the actions that take no file path, such as onOpenUrl. A new action that
  // takes one must be added below, or it would receive the text's own name for the file.
  return {
    ...outer,
    onOpenFile: atPlace(outer.onOpenFile),
    onOpenFileExternal: atPlace(outer.onOpenFileExternal),
    onReadFile: atPlace(outer.onReadFile),
    onReadFileBinary: atPlace(outer.onReadFileBinary),
    onReadFileDataUrl: atPlace(outer.onReadFileDataUrl),
    onReadFileStats: atPlace(outer.onReadFileStats),
    onRevealInFinder: atPlace(outer.onRevealInFinder),
    onSaveFileAs: atPlace(outer.onSaveFileAs),
  };
}
