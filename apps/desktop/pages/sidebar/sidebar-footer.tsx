/*
 * Stacks the Tools navigation, the referral banner where it is offered, and a bar with the
 * workspace switcher and the Settings button. One focus helper serves both the Tools rows and
 * Settings, so the arrow keys can cross from one to the other. Clicks go out through
 * sidebarNavigation, and the route flags come back to mark the current page.
 */
import { Settings } from 'lucide-react';
import { memo } from 'react';
import { useRouteViewState } from '../keyboard/use-route-view-state';
import { useIsOffered } from '../stores/data/data-hooks';
import { cn } from '../ui/cn';
import { ShareBanner } from './share-banner';
import { sidebarNavigation } from './sidebar-navigation';
import { SidebarToolsNav } from './sidebar-tools-nav';
import { useSidebarItemFocus } from './use-sidebar-item-focus';
import { WorkspaceSwitcher } from './workspaces/workspace-switcher';

/** What is pushed to the bottom of the column. */
export const SidebarFooter = memo(function SidebarFooter() {
  // Call this once here and pass the result down: a second call would keep its own element map and
  // register the 'sidebar' zone again.
  const getSidebarItemProps = useSidebarItemFocus();
  const { isSettingsView } = useRouteViewState();
  return (
    <div data-focus-zone="sidebar" className="shrink-0">
      <SidebarToolsNav getSidebarItemProps={getSidebarItemProps} />
      {useIsOffered('referrals') && (
        <ShareBanner onOpenReferrals={() => sidebarNavigation.openSettings('referrals')} />
      )}
      <div className="flex h-12 border-t">
        <WorkspaceSwitcher />
        <button
          type="button"
          aria-label="Settings"
          aria-current={isSettingsView ? 'page' : undefined}
          className={cn(
            'focus-ring flex w-12 shrink-0 items-center justify-center border-l ring-inset transition-colors',
            isSettingsView ? 'bg-foreground/8' : 'text-muted-foreground hover:bg-foreground/5',
          )}
          onClick={() => sidebarNavigation.openSettings()}
          {...getSidebarItemProps('nav:settings')}
        >
          <Settings className="size-4" />
        </button>
      </div>
    </div>
  );
});
