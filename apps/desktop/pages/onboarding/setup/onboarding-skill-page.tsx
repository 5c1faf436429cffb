/*
 * Offers the workflows of the current persona and lets the user pick one or skip. A pick is kept
 * in the onboarding store and leads to the connect step; a skip ends onboarding and opens an
 * introductory chat. Both set `busy`, which locks the choices and is cleared only on failure. The
 * persona can be switched in place, and without one the page returns to the persona step.
 */
import { requiredAppsOf } from '@ostral/core/skills/persona-workflows';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { useEffect, useState } from 'react';
import { navigate } from '../../routes/navigation';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';
import { Button } from '../../ui/button';
import { OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { goToStep } from '../onboarding-step';
import { skipToFirstChat } from './first-chat';
import { useCurrentPersona, useOnboardingStore } from './onboarding-store';
import { PersonaSwitcher } from './persona-switcher';
import { RequiredAppLogo } from './required-app-logo';
import { usePersonaWorkflows } from './use-persona-workflows';
import { refreshWorkflowsAndApps } from './use-required-apps';

function WorkflowChoice({
  workflow,
  disabled,
  onPick,
}: {
  workflow: LoadedSkill;
  disabled: boolean;
  onPick: () => void;
}) {
  // These are app slugs, shown as logos only; connecting them is left to the next step.
  const apps = requiredAppsOf(workflow);
  return (
    <button
      type="button"
      disabled={disabled}
      onClick={onPick}
      className="focus-ring flex flex-col gap-1.5 rounded-xl border bg-card p-3.5 text-left transition-colors enabled:hover:bg-foreground-3 disabled:opacity-60"
    >
      <span className="font-medium">{workflow.metadata.name}</span>
      <span className="line-clamp-2 text-muted-foreground text-xs">{workflow.metadata.description}</span>
      {apps.length > 0 && (
        <span className="mt-auto flex gap-1.5 pt-1.5">
          {apps.map((slug) => (
            <RequiredAppLogo key={slug} slug={slug} className="size-4" />
          ))}
        </span>
      )}
    </button>
  );
}

export function OnboardingSkillPage() {
  const workspaceId = useActiveWorkspaceId();
  const persona = useCurrentPersona();
  const workflows = usePersonaWorkflows(persona);
  const [busy, setBusy] = useState(false);

  // The empty dependency list ties the refresh and the event to the opening of the page. The name
  // is read through `getState`, so the page does not subscribe to it and a later change cannot
  // send the event again.
  useEffect(() => {
    refreshWorkflowsAndApps();
    const hasName = useOnboardingStore.getState().userName !== null;
    trackUiAnalyticsEvent({
      type: 'desktop_onboarding_started',
      properties: { has_name: hasName, skip_available: true },
    });
  }, []);

  // Skipping resets the store when the chat has started, which can leave no persona. The `busy`
  // check keeps that from sending the user back to the persona step.
  useEffect(() => {
    if (!persona && !busy) navigate({ kind: 'onboarding', step: 'persona' });
  }, [persona, busy]);

  // Stands after the hooks, which must run on every render, and gives the handlers below a persona
  // that is defined.
  if (!persona) return <OnboardingFrame />;

  const pick = async (slug: string) => {
    setBusy(true);
    // Must come before the step change, because the connect page sends the user back when it finds
    // no slug.
    useOnboardingStore.getState().setSelectedSkillSlug(slug);
    trackUiAnalyticsEvent({ type: 'desktop_onboarding_skill_selected', properties: { skill_slug: slug } });
    if (!(await goToStep('connect'))) setBusy(false);
  };

  const skip = async () => {
    // Without an active workspace there is nowhere to open a chat, so the click does nothing.
    if (!workspaceId) return;
    setBusy(true);
    // `skipToFirstChat` handles its own errors: it returns to this step, shows a toast and answers
    // false, so only the buttons need to be released here.
    if (!(await skipToFirstChat(workspaceId, persona, workflows))) setBusy(false);
  };

  // Each column takes at least 30% of the width, so a row holds three cards at most; four would
  // need 120%.
  return (
    <OnboardingFrame className="max-w-[672px]">
      <OnboardingHeading title="Which one looks the most exciting to try?">
        <PersonaSwitcher persona={persona} />
      </OnboardingHeading>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(30%,1fr))] gap-3">
        {workflows.map((workflow) => (
          <WorkflowChoice
            key={workflow.slug}
            workflow={workflow}
            disabled={busy}
            onPick={() => pick(workflow.slug)}
          />
        ))}
        {workflows.length === 0 && (
          <p className="col-span-full rounded-xl border border-dashed py-10 text-center text-muted-foreground">
            No skills available yet for this use case.
          </p>
        )}
      </div>
      <Button
        variant="ghost"
        size="sm"
        disabled={busy}
        onClick={skip}
        className="self-center text-muted-foreground text-sm disabled:opacity-60"
      >
        Skip for now
      </Button>
    </OnboardingFrame>
  );
}
