/*
 * Draws the button that shows or hides the sidebar; the state and the change both belong to the
 * parent. It is fixed to the window, 11px from the top plus any banner offset, so an offset of
 * 32px puts it at 43px. On a Mac it starts further right, clear of the window controls. The icon's
 * divider spans the full frame when the sidebar is visible and is short and faint when not.
 */
import { useActionRegistry } from '../keyboard/action-registry-provider';
import { isMac } from '../platform/is-mac';
import { cn } from '../ui/cn';
import { IconButton } from '../ui/icon-button';

export function SidebarToggle({
  isSidebarVisible,
  onToggle,
}: {
  isSidebarVisible: boolean;
  onToggle: () => void;
}) {
  const { getHotkeyDisplay } = useActionRegistry();
  return (
    <IconButton
      label={isSidebarVisible ? 'Hide sidebar' : 'Show sidebar'}
      shortcut={getHotkeyDisplay('view.toggleSidebar')}
      aria-pressed={isSidebarVisible}
      className={cn(
        'fixed top-[calc(11px+var(--announcement-banner-offset,0px))] z-panel',
        isMac() ? 'left-(--traffic-light-clearance,84px)' : 'left-3',
      )}
      onClick={onToggle}
    >
      <svg
        aria-hidden
        viewBox="0 0 24 24"
        fill="none"
        stroke="currentColor"
        strokeWidth={2}
        strokeLinecap="round"
      >
        <rect x={3} y={4} width={18} height={16} rx={4} />
        <path d={isSidebarVisible ? 'M9 4v16' : 'M8 9v6'} opacity={isSidebarVisible ? 1 : 0.5} />
      </svg>
    </IconButton>
  );
}
