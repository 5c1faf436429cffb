import { toOnboardingNextStep } from '@ostral/core/skills/persona-workflows';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { type Persona, personaInfo } from '@ostral/core/transcript/personas';
import { runWorkflow, startChatWithMessage } from '../../stores/session/start-chat';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { finishOnboarding, goToStep } from '../onboarding-step';
import { useOnboardingStore } from './onboarding-store';

const NEXT_STEPS_AFTER_SKIP = 3;
const NEXT_STEPS_AFTER_RUN = 2;

function firstChatOptions(nextWorkflows: LoadedSkill[]) {
  return {
    effort: 'low',
    ...(nextWorkflows.length > 0 && { onboardingNextSteps: nextWorkflows.map(toOnboardingNextStep) }),
  } as const;
}

/** Once the step is "done" the route guard takes the page away, so the way back cannot depend on it. */
async function leaveOnboarding(
  startChat: () => Promise<void>,
  failure: { step: 'skill' | 'connect'; message: string },
): Promise<boolean> {
  try {
    await finishOnboarding();
    await startChat();
    useOnboardingStore.getState().reset();
    return true;
  } catch (error) {
    rendererErrorReporter.reportError('Failed to start the first chat', error, {
      'error.type': 'first_chat_failed',
    });
    await goToStep(failure.step);
    appToast.error(failure.message);
    return false;
  }
}

/** Opens a chat that introduces the user. `workflows` are those of the persona. Answers whether it started. */
export function skipToFirstChat(
  workspaceId: string,
  persona: Persona,
  workflows: LoadedSkill[],
): Promise<boolean> {
  trackUiAnalyticsEvent({ type: 'desktop_onboarding_skipped', properties: { persona } });
  const { role } = personaInfo[persona];
  const message = `${role ? `I'm a ${role}` : "I'm"} new to Ostral! What can I do?`;
  const options = { name: 'Getting started', ...firstChatOptions(workflows.slice(0, NEXT_STEPS_AFTER_SKIP)) };
  return leaveOnboarding(() => startChatWithMessage(workspaceId, message, options), {
    step: 'skill',
    message: 'Could not start your session. Please try again.',
  });
}

/** Opens a chat that runs the chosen workflow. `workflows` are those of the persona. Answers whether it started. */
export function runFirstWorkflow(
  workspaceId: string,
  chosen: LoadedSkill,
  workflows: LoadedSkill[],
): Promise<boolean> {
  trackUiAnalyticsEvent({ type: 'desktop_onboarding_skill_run', properties: { skill_slug: chosen.slug } });
  const others = workflows.filter(({ slug }) => slug !== chosen.slug).slice(0, NEXT_STEPS_AFTER_RUN);
  return leaveOnboarding(() => runWorkflow(workspaceId, chosen, firstChatOptions(others)), {
    step: 'connect',
    message: 'Could not start your first workflow. Please try again.',
  });
}
