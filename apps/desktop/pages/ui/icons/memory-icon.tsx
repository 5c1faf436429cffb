/*
 * Picks a memory's icon: the leading one gets the brain whatever else it carries, the others go by
 * icon name, then by type, and lastly get the plain file.
 */
import { BookOpen, Brain, Briefcase, FileText, MessageSquare, User } from 'lucide-react';
import { NamedIcon } from './named-icon';

const TYPE_ICONS = new Map([
  ['user', User],
  ['feedback', MessageSquare],
  ['project', Briefcase],
  ['reference', BookOpen],
]);

interface MemoryIconProps {
  /** True for the memory that leads its list. */
  isIndex: boolean;
  type?: string | null;
  icon?: string;
}

export function MemoryIcon({ isIndex, type, icon }: MemoryIconProps) {
  return isIndex ? <Brain /> : <NamedIcon name={icon} fallback={TYPE_ICONS.get(type ?? '') ?? FileText} />;
}
