/*
 * Renders the list of settings pages as navigation buttons, with an extra entry for the community
 * when a link to it is configured. The selection is owned by the parent: a click reports the page
 * id, and the highlight moves when the new `selectedSubpage` comes back. Which pages appear is
 * decided by `listSettingsPages` from the missing backend features.
 */
import { listSettingsPages, type SettingsSubpage } from '@ostral/contract/routes/settings-pages';
import { type LucideIcon, MessagesSquare } from 'lucide-react';
import { productLinks, useOpenProductLink } from '../platform/product-links';
import { useMissingBackendFeatures } from '../stores/data/data-hooks';
import { cn } from '../ui/cn';
import { ScrollPane } from '../ui/scroll-pane';
import { settingsPageIcons } from './settings-page-icons';

interface SettingsNavItemProps {
  icon: LucideIcon;
  label: string;
  description: string;
  /**
   * Left out for the community entry, which opens a link and so can't be the current page.
   */
  isSelected?: boolean;
  onSelect: () => void;
}

/**
 * In a narrow container the text is hidden from view but stays available to screen readers;
 * `title` then still gives the label as a tooltip. The selection attributes become undefined
 * rather than false, so that React leaves them off and a style that tests for the presence of
 * `data-selected` doesn't match.
 */
function SettingsNavItem({ icon: Icon, label, description, isSelected, onSelect }: SettingsNavItemProps) {
  return (
    <button
      type="button"
      aria-current={isSelected ? 'page' : undefined}
      title={label}
      data-selected={isSelected || undefined}
      className={cn(
        'focus-ring flex w-full select-none items-center gap-3 rounded-lg px-2.5 py-2 text-left ring-inset transition-colors',
        isSelected ? 'bg-foreground/6' : 'text-foreground/80 hover:bg-foreground/3',
      )}
      onClick={onSelect}
    >
      <span className="flex size-7 shrink-0 items-center justify-center rounded-md bg-card shadow-minimal">
        <Icon className={cn('size-4', !isSelected && 'text-muted-foreground')} />
      </span>
      <span className="min-w-0 @max-2xl/settings:sr-only">
        <span className="block truncate font-medium text-sm">{label}</span>
        <span className="block truncate text-muted-foreground text-xs">{description}</span>
      </span>
    </button>
  );
}

interface SettingsNavigatorProps {
  selectedSubpage: SettingsSubpage;
  /**
   * Called on each click, also for the page that is already selected.
   */
  onSelectSubpage: (subpage: SettingsSubpage) => void;
}

export function SettingsNavigator({ selectedSubpage, onSelectSubpage }: SettingsNavigatorProps) {
  // Read through a hook and passed on during render, so the list is worked out anew each time this
  // component renders.
  const missing = useMissingBackendFeatures();
  // Hooks can't be called conditionally, so the opener is created even when there is no community
  // link and the entry below is left out.
  const openCommunity = useOpenProductLink('community', 'The community link');
  return (
    <ScrollPane containedWidth className="flex-1">
      <nav aria-label="Settings pages" className="flex flex-col gap-0.5 px-2 pb-2">
        {listSettingsPages(missing).map(({ id, label, description }) => (
          <SettingsNavItem
            key={id}
            icon={settingsPageIcons[id]}
            label={label}
            description={description}
            isSelected={id === selectedSubpage}
            onSelect={() => onSelectSubpage(id)}
          />
        ))}
        {productLinks.community && (
          <SettingsNavItem
            icon={MessagesSquare}
            label="Join our Slack community"
            description="Learn best practices and ask questions"
            onSelect={openCommunity}
          />
        )}
      </nav>
    </ScrollPane>
  );
}
