/*
 * Offers a few randomly chosen workflows as cards that lead to their skill pages. The loaded
 * skills and the missing backend features go through `workflowsToSuggest`, and the sample is drawn
 * from what remains. With nothing to suggest, a plain message takes the place of the cards.
 */
import { workflowsToSuggest } from '@ostral/core/skills/persona-workflows';
import { MessageSquare } from 'lucide-react';
import { navigate } from '../../routes/navigation';
import { SkillCardMenu } from '../../skills/skill-items';
import { useMissingBackendFeatures, useResource } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { EmptyMessage } from '../../ui/empty-state';
import { useStableRandomSample } from './use-stable-random-sample';

/**
 * Serves as both the sample size and the threshold for the button below: of 8 workflows, 3 are
 * shown and the button offers 5 others; with 3 or fewer there is no button.
 */
const SUGGESTIONS = 3;

/** What the chat area shows while no session is selected. */
export function SessionsStartScreen() {
  const { data: skills, loaded } = useResource('skills');
  const missing = useMissingBackendFeatures();
  const workflows = workflowsToSuggest(skills, missing);
  // Must stand above the early returns, because hooks have to run in the same order on every
  // render.
  const suggestions = useStableRandomSample(workflows, SUGGESTIONS);
  // An unfinished load would otherwise look like an empty list and show the message too early.
  if (!loaded) return null;
  if (workflows.length === 0) return <EmptyMessage icon={<MessageSquare />} title="No conversations yet" />;
  return (
    <div className="flex flex-1 flex-col items-center justify-center-safe gap-5 overflow-y-auto px-4 py-8">
      <h1 className="text-base text-muted-foreground">Try a workflow to get started</h1>
      <ul className="grid w-full max-w-[780px] grid-cols-3 gap-3">
        {suggestions.map((skill) => (
          <SkillCardMenu
            key={skill.slug}
            skill={skill}
            onViewDetails={() => navigate({ kind: 'skill', skillSlug: skill.slug })}
          />
        ))}
      </ul>
      {workflows.length > SUGGESTIONS && (
        <Button size="sm" variant="ghost" onClick={() => navigate({ kind: 'skills' })}>
          Explore {workflows.length - SUGGESTIONS} other workflows →
        </Button>
      )}
    </div>
  );
}
