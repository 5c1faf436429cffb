/*
 * Turns a context menu request into menu items, in up to three groups: link, editing and
 * inspection. A group that does not apply is empty and disappears, so a request to which none
 * applies gives an empty menu.
 */
import { parseAllowedExternalUrl } from '@ostral/core/links/external-url';
import type { ContextMenuRequest, MenuItem } from '@ostral/host/facets/menus';

function editItems({ isEditable, selectionText, editFlags }: ContextMenuRequest): MenuItem[] {
  const copy: MenuItem = { role: 'copy', label: 'Copy', enabled: editFlags.canCopy };
  // Outside an editable field, Copy appears only with a selection. Inside one the three items
  // stay, and the flags merely disable them.
  if (!isEditable) return selectionText ? [copy] : [];
  return [
    { role: 'cut', label: 'Cut', enabled: editFlags.canCut },
    copy,
    { role: 'paste', label: 'Paste', enabled: editFlags.canPaste },
  ];
}

export function buildContextMenu(
  request: ContextMenuRequest,
  { canInspect, openLink }: { canInspect: boolean; openLink(url: string): void },
): MenuItem[] {
  const { linkUrl } = request;
  const groups: MenuItem[][] = [
    parseAllowedExternalUrl(linkUrl)
      ? [
          { label: 'Open Link', click: () => openLink(linkUrl) },
          { label: 'Copy Link Address', click: () => request.copyText(linkUrl) },
        ]
      : [],
    editItems(request),
    canInspect ? [{ label: 'Inspect Element', click: () => request.inspectElement() }] : [],
  ];
  // Filtering comes first so that the index counts only groups that are shown. With no link, Copy
  // and Inspect Element get one separator between them and none above.
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, index): MenuItem[] => (index > 0 ? [{ type: 'separator' }, ...group] : group));
}
