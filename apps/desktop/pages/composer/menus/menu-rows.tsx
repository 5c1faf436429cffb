/*
 * Turns mentions, labels and workflows into the common row shape that the inline menu draws. A
 * builder decides only the key, icon and text; what a choice does comes in as onSelect and is
 * passed on untouched.
 */
import { getEmojiIcon } from '@ostral/core/icons/icon-values';
import type { LabelConfig } from '@ostral/core/labels/label-config';
import type { AppMentionItem } from '@ostral/core/mentions/app-mention-items';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { Plus, Tag, Zap } from 'lucide-react';
import { AppSourceIcon } from '../../ui/icons/app-source-icon';
import { getNamedIcon } from '../../ui/icons/named-icons';
import type { InlineMenuRow } from './inline-menu';

export function appMentionRow(
  { id, label, integration }: AppMentionItem,
  onSelect: () => void,
): InlineMenuRow {
  // Hidden from screen readers, so that the option is read by its text alone.
  const icon = (
    <span aria-hidden className="flex">
      <AppSourceIcon app={{ ...integration, kind: integration.type }} size="sm" chromeless />
    </span>
  );
  return { key: id, icon, text: label, onSelect };
}

export function labelRow(
  { id, name, icon }: LabelConfig,
  isActive: boolean,
  onSelect: () => void,
): InlineMenuRow {
  const Icon = getNamedIcon(icon, Tag);
  return { key: id, icon: <Icon />, text: name, isActive, onSelect };
}

export function addLabelRow(onSelect: () => void): InlineMenuRow {
  // The fixed key cannot clash with a label's id, since the caller adds this row only when no
  // label matched.
  return { key: 'add', icon: <Plus />, text: 'Add New Label', onSelect };
}

export function workflowRow({ slug, metadata }: LoadedSkill, onSelect: () => void): InlineMenuRow {
  // A workflow without an emoji gets the Zap icon.
  const emoji = getEmojiIcon(metadata.icon);
  const icon = emoji ? (
    <span aria-hidden className="w-3.5 shrink-0 text-xs">
      {emoji}
    </span>
  ) : (
    <Zap />
  );
  return { key: slug, icon, text: metadata.name, onSelect };
}
