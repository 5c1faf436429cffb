/*
 * Offers a menu that narrows a list of files to one type, with the number of matching files beside
 * each choice. It keeps no state: the caller owns the chosen type and is told when an item is
 * picked. The counts are worked out on each render from the files passed in, so these must not be
 * narrowed by type already, or the other choices would vanish.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { ChevronDown } from 'lucide-react';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import {
  DropdownMenu,
  DropdownPanel,
  DropdownRadioGroup,
  DropdownRadioItem,
  DropdownTrigger,
} from '../ui/dropdown-menu';
import { FILE_TYPES, type FileTypeChoice, filesOfType } from './file-filters';

interface FileTypeFilterProps {
  value: FileTypeChoice;
  onChange: (type: FileTypeChoice) => void;
  /** The files to count. A type that none of them has is not offered. */
  files: WorkspaceFileItem[];
}

export function FileTypeFilter({ value, onChange, files }: FileTypeFilterProps) {
  // "All types" and the chosen type stay even at a count of zero. A search can leave the chosen
  // type without files, and the user must still see which filter is on.
  const choices = FILE_TYPES.map((choice) => ({
    ...choice,
    count: filesOfType(files, choice.type).length,
  })).filter(({ type, count }) => type === 'all' || type === value || count > 0);
  const chosenLabel = choices.find(({ type }) => type === value)?.label;
  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <Button
          variant="ghost"
          size="sm"
          aria-label={`Filter by type: ${chosenLabel}`}
          title="Filter by type"
          className={cn(value === 'all' ? 'text-muted-foreground' : 'bg-foreground/8 text-foreground')}
        >
          {chosenLabel}
          <ChevronDown className="size-3.5" />
        </Button>
      </DropdownTrigger>
      <DropdownPanel align="end" minWidth="min-w-50">
        <DropdownRadioGroup value={value}>
          {choices.map(({ type, label, count }) => (
            <DropdownRadioItem key={type} value={type} onSelect={() => onChange(type)}>
              <span className="flex-1">{label}</span>
              <span className="text-muted-foreground tabular-nums">{count}</span>
            </DropdownRadioItem>
          ))}
        </DropdownRadioGroup>
      </DropdownPanel>
    </DropdownMenu>
  );
}
