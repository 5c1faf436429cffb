/*
 * Lists the apps that the chosen workflow needs and starts the first chat once they are all
 * connected. The choice arrives as a slug in the onboarding store and is looked up in the loaded
 * skills on each render. Without a usable choice the page leads back to the skill step.
 */
import { requiredAppsOf } from '@ostral/core/skills/persona-workflows';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useState } from 'react';
import { navigate } from '../../routes/navigation';
import { useResource } from '../../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { Button } from '../../ui/button';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { goToStep } from '../onboarding-step';
import { runFirstWorkflow } from './first-chat';
import { OnboardingAppConnectRow } from './onboarding-app-connect-row';
import { useCurrentPersona, useOnboardingStore } from './onboarding-store';
import { usePersonaWorkflows } from './use-persona-workflows';
import { refreshWorkflowsAndApps, useRequiredApps } from './use-required-apps';

export function OnboardingConnectPage() {
  const workspaceId = useActiveWorkspaceId();
  const persona = useCurrentPersona();
  const slug = useOnboardingStore((state) => state.selectedSkillSlug);
  const workflows = usePersonaWorkflows(persona);
  const { data: skills, loaded, loading } = useResource('skills');
  const workflow = skills.find((skill) => skill.slug === slug);
  // Hooks must run on every render, so a missing workflow passes an empty list here instead of
  // returning early.
  const apps = useRequiredApps(workflow ? requiredAppsOf(workflow) : []);
  const [busy, setBusy] = useState(false);

  useEffect(refreshWorkflowsAndApps, []);

  // Nothing is chosen after a restart, and a chosen workflow can be deleted.
  const mustChooseAgain = !busy && (slug === null || (!workflow && loaded && !loading));
  // `busy` holds this back during a run: a successful start resets the store, which makes the slug
  // null and would otherwise send the user back to the skill step. A missing workflow counts only
  // when the skills are loaded and no fetch is under way.
  useEffect(() => {
    if (mustChooseAgain) navigate({ kind: 'onboarding', step: 'skill' });
  }, [mustChooseAgain]);

  // Covers both the wait for the skills and the moment before the redirect takes effect.
  if (!workflow) return <OnboardingFrame />;
  // `every` is true for an empty list, so a workflow that needs no apps can run at once.
  const isReady = apps.every((app) => app.isConnected);
  const idleLabel = isReady ? `Run ${workflow.metadata.name}` : 'Connect the apps above to continue';

  const run = async () => {
    if (!workspaceId) return;
    setBusy(true);
    // `busy` stays set after a success, which keeps the redirect above switched off. Only a failed
    // start enables the button again.
    if (!(await runFirstWorkflow(workspaceId, workflow, workflows))) setBusy(false);
  };

  return (
    <OnboardingFrame>
      <Button
        variant="ghost"
        size="xs"
        disabled={busy}
        onClick={() => goToStep('skill')}
        className="-mb-3 -ml-2 self-start text-muted-foreground text-sm"
      >
        <ArrowLeft className="size-4" />
        Back
      </Button>
      <OnboardingHeading title="Connect your accounts to get started">
        {apps.length === 0 && "No accounts needed — you're ready to run this one."}
      </OnboardingHeading>
      {apps.length > 0 && (
        <ul className="divide-y rounded-xl border bg-card">
          {apps.map((app) => (
            <OnboardingAppConnectRow key={app.slug} app={app} />
          ))}
        </ul>
      )}
      {apps.some((app) => app.isUnlisted) && (
        <p className="text-muted-foreground text-sm">
          This workflow needs an app that has not been added to Ostral yet. Go back to pick another or to
          skip. After setup, Connected Apps shows how to add one.
        </p>
      )}
      <OnboardingButton disabled={!isReady || busy} onClick={run}>
        <span className="truncate">{busy ? 'Starting...' : idleLabel}</span>
      </OnboardingButton>
    </OnboardingFrame>
  );
}
