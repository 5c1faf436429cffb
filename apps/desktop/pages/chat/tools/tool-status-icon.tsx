/*
 * Picks the small icon in front of a tool row. Work in progress outranks what the tool is: a
 * spinner comes first, then the tool's custom icon, then one by tool name, then one by the server
 * it belongs to. The fallback tells a failed call from the rest.
 */
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import {
  AppWindow,
  Bot,
  Braces,
  CalendarClock,
  CircleX,
  FilePlus,
  FileSearch,
  Files,
  FileText,
  Globe,
  ListChecks,
  type LucideIcon,
  PencilLine,
  Plug,
  Search,
  Send,
  SlidersHorizontal,
  Sparkles,
  SquareTerminal,
  Wrench,
  Zap,
} from 'lucide-react';
import { Spinner } from '../../ui/spinner';
import type { ToolRowStatus } from '../transcript/render-item';

/**
 * Undefined is allowed as a key so that a row without a tool name can be looked up directly; it
 * finds nothing and falls through.
 */
const TOOL_ICONS = new Map<string | undefined, LucideIcon>(
  Object.entries({
    Bash: SquareTerminal,
    Read: FileText,
    Write: FilePlus,
    Edit: PencilLine,
    NotebookEdit: PencilLine,
    Grep: Search,
    Glob: FileSearch,
    WebFetch: Globe,
    WebSearch: Globe,
    Task: Bot,
    Agent: Bot,
    Skill: Zap,
    TodoWrite: ListChecks,
    ToolSearch: Wrench,
  }),
);

const SERVER_ICONS = new Map<string | undefined, LucideIcon>(
  Object.entries({
    session: Sparkles,
    files: Files,
    preferences: SlidersHorizontal,
    connectors: Plug,
    automations: CalendarClock,
    tasks: ListChecks,
    action_cards: Send,
    code: Braces,
    'chrome-devtools': AppWindow,
  }),
);

interface ToolStatusIconProps {
  status: ToolRowStatus;
  toolName?: string;
  /** An emoji or the address of an image. */
  customIcon?: string;
}

/**
 * The order of the checks is the precedence, so a custom icon shows only once the call is neither
 * running nor backgrounded.
 */
function Glyph({ status, toolName, customIcon }: ToolStatusIconProps) {
  if (status === 'running') return <Spinner />;
  if (status === 'backgrounded') return <Spinner className="text-accent" />;
  if (customIcon) {
    // The length counts UTF-16 units, not visible signs: an emoji joined from two others takes 2 +
    // 1 + 2 = 5. The prefix test keeps a short address or data URI from being printed as text.
    const isEmoji = customIcon.length <= 8 && !/^(https?:\/\/|data:)/.test(customIcon);
    return isEmoji ? (
      <span className="text-[10px]">{customIcon}</span>
    ) : (
      <img src={customIcon} alt="" className="size-full rounded-xs object-contain" />
    );
  }
  // A tool's own name wins over its server, so the server map matters only for qualified names.
  const Icon = TOOL_ICONS.get(toolName) ?? SERVER_ICONS.get(parseQualifiedToolName(toolName)?.serverSlug);
  if (Icon) return <Icon className="size-full" />;
  // A failed call with a known icon keeps that icon; the cross appears only where no icon was
  // found.
  return status === 'error' ? (
    <CircleX className="size-full text-destructive" />
  ) : (
    <Wrench className="size-full" />
  );
}

export function ToolStatusIcon(props: ToolStatusIconProps) {
  // The key is the status, so a change of status mounts a new span and plays the pop-in again.
  return (
    <span
      key={props.status}
      aria-hidden
      className="flex size-3.5 shrink-0 animate-pop-in items-center justify-center text-xs"
    >
      <Glyph {...props} />
    </span>
  );
}
