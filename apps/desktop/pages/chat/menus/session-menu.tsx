/*
 * Decides which items a session's menu has and in what order. State flags choose between opposite
 * items, such as Archive and Unarchive, while the presence of certain callbacks decides whether
 * whole groups appear. The menu parts come from context, so the same items work in either kind of
 * menu. Nothing is changed here: each choice calls back to the owner, who passes new flags.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';
import {
  Archive,
  ArchiveRestore,
  Copy,
  FolderOpen,
  type LucideIcon,
  Mail,
  MailOpen,
  MessagesSquare,
  Pencil,
  Plus,
  RefreshCw,
  Tag,
  TextQuote,
  Trash2,
} from 'lucide-react';
import { fileManagerLabel } from '../../platform/file-manager-label';
import { useMenuPrimitives } from '../../ui/menu-primitives';
import { LabelMenuItems } from './label-menu-items';

export interface SessionMenuProps {
  /**
   * Chooses which of the two archive items is shown, and so which of the two callbacks can be
   * called.
   */
  isArchived?: boolean;
  /**
   * Counts only while nothing is unread: a session without messages then gets neither of the two
   * marks.
   */
  hasMessages?: boolean;
  hasUnreadMessages?: boolean;
  labels?: readonly LabelConfig[];
  currentLabel?: string | null;
  /** Without it there is no Label sub-menu. */
  onLabelChange?: (labelId: string | null) => void;
  /**
   * Has an effect only together with `onLabelChange`, as its item is in the Label sub-menu. The
   * separator under it needs at least one label as well.
   */
  onCreateLabel?: () => void;
  /** Without it the menu is about several sessions, and leaves out what can be done to one only. */
  onRename?: () => void;
  onArchive?: () => void;
  onUnarchive?: () => void;
  onMarkRead?: () => void;
  onMarkUnread?: () => void;
  onDelete?: () => void;
  onShowInFinder?: () => void;
  onCopyPath?: () => void;
  onRefreshTitle?: () => void;
  onRefreshDescription?: () => void;
  /**
   * Its item is in the group for one session, so it also needs `onRename`.
   */
  onViewAsRawChat?: () => void;
}

/** The items of a session's menu, for a drop-down or a context menu. */
export function SessionMenu({ labels = [], onLabelChange, ...props }: SessionMenuProps) {
  const { MenuItem, Separator, Sub, SubTrigger, SubContent } = useMenuPrimitives();
  // The callback is called without the click event, so a handler with optional parameters does not
  // get one by accident. An item whose callback is missing is still drawn and does nothing.
  const item = (Icon: LucideIcon, text: string, onChoose?: () => void, variant?: 'destructive') => (
    <MenuItem variant={variant} onClick={() => onChoose?.()}>
      <Icon />
      {text}
    </MenuItem>
  );
  // Archive, read state, labels and Delete can apply to several sessions. What concerns one title,
  // one folder or one path is in the group that depends on `onRename`.
  return (
    <>
      {props.isArchived
        ? item(ArchiveRestore, 'Unarchive', props.onUnarchive)
        : item(Archive, 'Archive', props.onArchive)}
      {props.hasUnreadMessages
        ? item(MailOpen, 'Mark as Read', props.onMarkRead)
        : props.hasMessages && item(Mail, 'Mark as Unread', props.onMarkUnread)}
      {onLabelChange && (
        <Sub>
          <SubTrigger>
            <Tag />
            Label
          </SubTrigger>
          <SubContent className="max-w-55">
            {props.onCreateLabel && item(Plus, 'Create Label…', props.onCreateLabel)}
            {props.onCreateLabel && labels.length > 0 && <Separator />}
            <LabelMenuItems labels={labels} currentLabel={props.currentLabel} onSelect={onLabelChange} />
          </SubContent>
        </Sub>
      )}
      {props.onRename && (
        <>
          <Separator />
          {item(Pencil, 'Rename', props.onRename)}
          {item(RefreshCw, 'Regenerate Title', props.onRefreshTitle)}
          {item(TextQuote, 'Regenerate Description', props.onRefreshDescription)}
          {props.onViewAsRawChat && item(MessagesSquare, 'View as raw chat', props.onViewAsRawChat)}
          <Separator />
          {item(FolderOpen, fileManagerLabel('View in Finder'), props.onShowInFinder)}
          {item(Copy, 'Copy Path', props.onCopyPath)}
        </>
      )}
      <Separator />
      {item(Trash2, 'Delete', props.onDelete, 'destructive')}
    </>
  );
}
