/*
 * Shows sample automations during onboarding: fixed data is mapped to one row each, with a name, a
 * schedule and the marks of the apps involved. Nothing here creates or runs an automation. The
 * button leaves through `goToStep`, which stores the login step before it navigates, so a failed
 * write keeps the user on this page with a message.
 */
import { Repeat } from 'lucide-react';
import { type Brand, BrandMark } from '../brand-mark';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { goToStep } from '../onboarding-step';

interface AutomationExample {
  name: string;
  /**
   * Display text only. No code parses it, so any wording works.
   */
  schedule: string;
  /**
   * Each brand is also the React key of its mark, so one example must not list the same brand
   * twice.
   */
  icons: Brand[];
}

/**
 * The page uses `name` as the React key, so the names must stay distinct.
 */
const AUTOMATION_EXAMPLES: AutomationExample[] = [
  { name: 'Morning briefing', schedule: 'Weekdays at 7:30', icons: ['gmail', 'google-calendar'] },
  { name: 'Revenue report', schedule: 'Every day at 6:00', icons: ['stripe', 'google-sheets'] },
  { name: 'Follow up on quiet deals', schedule: 'Tuesdays at 9:00', icons: ['hubspot', 'gmail'] },
  { name: 'Weekly team update', schedule: 'Fridays at 16:00', icons: ['slack', 'google-drive'] },
];

function AutomationExampleRow({ name, schedule, icons }: AutomationExample) {
  return (
    <li className="flex items-center gap-3 px-4 py-3">
      <span className="grid size-7 place-items-center rounded-md bg-muted">
        <Repeat className="size-3.5 opacity-50" />
      </span>
      <span className="flex-1">{name}</span>
      <span className="rounded-full bg-foreground/5 px-2 py-0.5 text-muted-foreground text-xs">
        {schedule}
      </span>
      <span className="flex gap-1.5">
        {icons.map((brand) => (
          <BrandMark key={brand} brand={brand} />
        ))}
      </span>
    </li>
  );
}

export function OnboardingAutomationsPage() {
  return (
    <OnboardingFrame className="max-w-[512px]">
      <OnboardingHeading large title="Ask Ostral to automate your routines">
        Have a report you pull often? Ask Ostral to do it every day and have it ready for you when you wake
        up.
      </OnboardingHeading>
      <ul className="divide-y rounded-2xl border bg-card">
        {AUTOMATION_EXAMPLES.map((example) => (
          <AutomationExampleRow key={example.name} {...example} />
        ))}
      </ul>
      <OnboardingButton onClick={() => goToStep('login')}>Ready to automate all the things!</OnboardingButton>
    </OnboardingFrame>
  );
}
