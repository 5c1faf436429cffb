/*
 * Fills the empty chat area with a few randomly picked skills that can be run or looked at. The
 * skills come from a shared resource, the sample is drawn from them, and each card starts its
 * workflow by itself or navigates to the skill's screen.
 */
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { MessageSquare, Play } from 'lucide-react';
import { useResource } from '../stores/data/data-hooks';
import { tryWorkflow } from '../stores/session/try-workflow';
import { useAsyncAction } from '../telemetry/use-async-action';
import { Button } from '../ui/button';
import { EmptyMessage } from '../ui/empty-state';
import { navigate } from './navigation';
import { useStableRandomSample } from './use-stable-random-sample';

/**
 * The grid below has three columns, so another number here calls for another class there.
 */
const SUGGESTIONS = 3;

function WorkflowSuggestion({ skill }: { skill: LoadedSkill }) {
  // Each card has its own pending state: while its workflow is being started, only its own Run
  // button is disabled.
  const { trigger, pending } = useAsyncAction(() => tryWorkflow(skill));
  return (
    <li className="flex flex-col gap-1.5 rounded-xl bg-card p-4 shadow-minimal">
      <h2 className="truncate font-medium">{skill.metadata.name}</h2>
      <p className="line-clamp-3 text-muted-foreground text-xs">{skill.metadata.description}</p>
      <div className="mt-auto flex gap-1 pt-2">
        <Button size="xs" variant="secondary" disabled={pending} onClick={() => trigger()}>
          <Play className="size-3" />
          Run
        </Button>
        <Button size="xs" variant="ghost" onClick={() => navigate({ kind: 'skill', skillSlug: skill.slug })}>
          View details
        </Button>
      </div>
    </li>
  );
}

/** What the chat area shows while no session is selected. */
export function SessionsStartScreen() {
  const { data: skills, loaded } = useResource('skills');
  // Stands above the early returns because hooks have to run in the same order on each render.
  const suggestions = useStableRandomSample(skills, SUGGESTIONS);
  // Nothing is drawn until the skills are loaded, or the message for an empty list would flash up
  // first.
  if (!loaded) return null;
  if (skills.length === 0) return <EmptyMessage icon={<MessageSquare />} title="No conversations yet" />;
  // With 8 skills the last button offers 5 others; with 3 or fewer it is left out.
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-5 overflow-y-auto p-8">
      <h1 className="text-base text-muted-foreground">Try a workflow to get started</h1>
      <ul className="grid w-full max-w-[720px] grid-cols-3 gap-3">
        {suggestions.map((skill) => (
          <WorkflowSuggestion key={skill.slug} skill={skill} />
        ))}
      </ul>
      {skills.length > SUGGESTIONS && (
        <Button size="sm" variant="ghost" onClick={() => navigate({ kind: 'skills' })}>
          Explore {skills.length - SUGGESTIONS} other workflows →
        </Button>
      )}
    </div>
  );
}
