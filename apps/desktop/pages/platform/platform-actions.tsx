import { createContext, type ReactNode, useContext } from 'react';
import { resolvePath } from './resolve-path';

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

const PlatformActionsContext = createContext<PlatformActions>({});

export function PlatformActionsProvider({
  actions,
  children,
}: {
  actions: PlatformActions;
  children: ReactNode;
}) {
  return <PlatformActionsContext value={actions}>{children}</PlatformActionsContext>;
}

export function usePlatformActionsContext(): PlatformActions {
  return useContext(PlatformActionsContext);
}

/** For a document, whose own pictures, tables and links name files by their place in its folder. */
export function withDocumentFolder(outer: PlatformActions, folder: string | undefined): PlatformActions {
  const inFolder = <Result,>(act?: (path: string) => Result) =>
    act && ((path: string) => act(resolvePath(folder, path)));
  return {
    ...outer,
    onOpenFile: inFolder(outer.onOpenFile),
    onOpenFileExternal: inFolder(outer.onOpenFileExternal),
    onReadFile: inFolder(outer.onReadFile),
    onReadFileBinary: inFolder(outer.onReadFileBinary),
    onReadFileDataUrl: inFolder(outer.onReadFileDataUrl),
    onReadFileStats: inFolder(outer.onReadFileStats),
    onRevealInFinder: inFolder(outer.onRevealInFinder),
    onSaveFileAs: inFolder(outer.onSaveFileAs),
  };
}
