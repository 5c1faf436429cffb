/*
 * Wraps its child in a context menu that saves the file elsewhere or shows it in the file manager.
 * Each row appears only if the platform supplies its action, and a save that fails is caught and
 * logged here.
 */
import { Download, FolderOpen } from 'lucide-react';
import type { ReactElement } from 'react';
import { fileManagerLabel } from '../../platform/file-manager-label';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { ContextMenu, ContextMenuPanel, ContextMenuRow, ContextMenuTrigger } from '../../ui/context-menu';

export function FileContextMenu({ filePath, children }: { filePath: string; children: ReactElement }) {
  const { onSaveFileAs, onRevealInFinder } = usePlatformActionsContext();
  // With neither action the menu would open empty, so the child is returned bare. It has to be a
  // single element, since `asChild` makes it the trigger instead of adding a wrapper.
  if (!onSaveFileAs && !onRevealInFinder) return children;
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>{children}</ContextMenuTrigger>
      <ContextMenuPanel>
        {onSaveFileAs && (
          <ContextMenuRow
            onClick={() =>
              onSaveFileAs(filePath).catch((error) => console.error('Failed to download:', error))
            }
          >
            <Download />
            Download image…
          </ContextMenuRow>
        )}
        {onRevealInFinder && (
          <ContextMenuRow onClick={() => onRevealInFinder(filePath)}>
            <FolderOpen />
            {fileManagerLabel('Reveal in Finder')}
          </ContextMenuRow>
        )}
      </ContextMenuPanel>
    </ContextMenu>
  );
}
