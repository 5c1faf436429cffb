/*
 * Shows the workspace and global config files as two rows, each with its scope, path, badge and
 * one line about its state. The status picks the words, while the presence of an error picks the
 * colours. The two can differ: a file may be loaded and still carry an error about parts that
 * could not be read.
 */
import type { LocalMcpFileSummary, LocalMcpInspection } from '@ostral/core/local-mcp/inspection';
import { countOf } from '@ostral/core/text/count-of';
import { FileJson } from 'lucide-react';
import { cn } from '../ui/cn';
import { ColorPill } from '../ui/color-pill';
import { SettingsCard } from '../ui/settings/settings-section';
import { Mono } from './facts';
import { SCOPE_LABELS } from './scope-labels';

/**
 * There is no default case, so a status added to the type needs its own case here; without one the
 * result could be undefined, which the row cannot destructure.
 */
function summarize({ status, scope, serverCount, error }: LocalMcpFileSummary) {
  switch (status) {
    case 'loaded': {
      // Shown when the file loaded without an error; otherwise the error takes this line, as it
      // matters more than the reach.
      const reach =
        scope === 'global' ? 'Applies to every workspace on this device.' : 'Applies to this workspace only.';
      return {
        badge: countOf(serverCount, 'server'),
        line: error ? `Ostral skips what it cannot read: ${error}` : reach,
      };
    }
    case 'missing':
      return { badge: 'Not created', line: 'There is no file at this path yet.' };
    case 'invalid':
      return { badge: 'Invalid', line: `Ostral ignores this file until it is fixed: ${error}` };
  }
}

function LocalMcpConfigFileRow({ file }: { file: LocalMcpFileSummary }) {
  const { badge, line } = summarize(file);
  // Goes by the error and not by the status. A loaded file with 2 servers and an error keeps its
  // count in the badge, but badge, icon and line turn destructive.
  const invalid = file.error !== undefined;
  const tone = invalid ? 'text-destructive-text' : 'text-muted-foreground';
  return (
    <div className="flex gap-3 px-4 py-3">
      <FileJson aria-hidden className={cn('mt-0.5 size-4 shrink-0', tone)} />
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <div className="flex items-center gap-2">
          <span className="font-medium">{SCOPE_LABELS[file.scope]}</span>
          <ColorPill
            color={invalid ? 'destructive' : 'default'}
            className={cn(file.status === 'missing' && 'text-muted-foreground')}
          >
            {badge}
          </ColorPill>
        </div>
        <Mono className="select-text">{file.path}</Mono>
        <p className={cn('text-xs', tone)}>{line}</p>
      </div>
    </div>
  );
}

export function LocalMcpConfigFiles({ files }: Pick<LocalMcpInspection, 'files'>) {
  return (
    <SettingsCard>
      <LocalMcpConfigFileRow file={files.workspace} />
      <LocalMcpConfigFileRow file={files.global} />
    </SettingsCard>
  );
}
