import type { AddLabelPopoverProps } from '../composer/composer-props';
import { EditPopover } from './edit-popover';
import { getEditConfig } from './edit-popover-config';

/** What the composer's label menu opens to have the agent add a label. */
export function renderAddLabelPopover({ workspaceRootPath, ...popover }: AddLabelPopoverProps) {
  return (
    <EditPopover
      // Each label's request starts with its name.
      key={popover.defaultValue}
      {...getEditConfig('add-label', workspaceRootPath)}
      {...popover}
      side="top"
      align="start"
    />
  );
}
