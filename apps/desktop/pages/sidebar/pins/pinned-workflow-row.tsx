/*
 * Runs a pinned workflow from the sidebar. While it is starting, a spinner and "Starting…" replace
 * the icon and the name, and the busy row accepts no second click.
 */
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { ListChecks, Play } from 'lucide-react';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Spinner } from '../../ui/spinner';
import { PinnedRow } from './pinned-row';

interface PinnedWorkflowRowProps {
  skill: LoadedSkill;
  /**
   * May return a promise. The result is handed on to useAsyncAction, whose pending flag drives the
   * busy state.
   */
  onRun: (skill: LoadedSkill) => unknown;
  onUnpin: () => void;
}

export function PinnedWorkflowRow({ skill, onRun, onUnpin }: PinnedWorkflowRowProps) {
  const { trigger, pending } = useAsyncAction(() => onRun(skill));
  return (
    <PinnedRow
      icon={pending ? <Spinner className="text-lg" /> : <ListChecks />}
      name={pending ? 'Starting…' : skill.metadata.name}
      actionLabel={
        <>
          {pending ? <Spinner /> : <Play />}
          {pending ? 'Starting…' : 'Run'}
        </>
      }
      busy={pending}
      onAction={() => void trigger()}
      onUnpin={onUnpin}
    />
  );
}
