/*
 * Draws the welcome page: a heading, a tab for each scripted example, the example itself and the
 * button that starts the setup. The open tab comes in as a prop and changes go out through a
 * callback, so whoever shows the page holds the state. Tabs and panels are both built from
 * WELCOME_EXAMPLES and are matched by their tab value.
 */
import { Tab, TabList, TabPanel, Tabs } from '../../ui/tabs';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { WELCOME_EXAMPLES, type WelcomeScript, type WelcomeTab } from './welcome-examples';

/**
 * Lays out one script as a finished chat: the prompt at the right, the steps below it, then the
 * result with its card.
 */
function WelcomeExample({
  script: { prompt, steps, result },
  todayLabel,
}: {
  script: WelcomeScript;
  todayLabel: string;
}) {
  // The vertical line runs through the middle of the step icons: a box is 36px wide, so a line of
  // 1px starts at 17.5px. The boxes have a background of their own, which hides the line behind
  // them. Steps are keyed by label, so no two steps of a script may share one.
  return (
    <div className="flex flex-col gap-5 p-5">
      <p className="self-end rounded-2xl bg-foreground/5 px-3.5 py-2">{prompt}</p>
      <ol className="relative grid gap-3 before:absolute before:inset-y-4 before:left-[17.5px] before:w-px before:bg-border">
        {steps.map(({ icon, label }) => (
          <li key={label} className="relative flex items-center gap-3 text-muted-foreground">
            <span className="grid size-9 place-items-center rounded-lg border bg-card">{icon}</span>
            {label}
          </li>
        ))}
      </ol>
      <div className="grid gap-2.5">
        <p>{result.text}</p>
        <div className="flex items-center gap-3 rounded-lg border px-3.5 py-2.5 [&>svg]:size-6">
          {result.icon}
          <div>
            <p className="font-medium">{result.title}</p>
            <p className="text-muted-foreground text-xs">{todayLabel}</p>
          </div>
        </div>
      </div>
    </div>
  );
}

interface WelcomePageViewProps {
  /**
   * The page keeps no tab of its own. Without onTabChange a click on a tab leaves this one open.
   */
  activeTab: WelcomeTab;
  onTabChange?: (tab: WelcomeTab) => void;
  /**
   * Without it the button is still drawn but does nothing.
   */
  onContinue?: () => void;
  /**
   * Shown under the result's title. When left out it is today's date in long English form, such as
   * "March 1, 2026"; pass it for a picture that must not change from day to day.
   */
  todayLabel?: string;
}

/** Free of stores and of the bridge, because the intro shows it too. */
export function OnboardingWelcomePageView({
  activeTab,
  onTabChange,
  onContinue,
  todayLabel = new Date().toLocaleDateString('en-US', { dateStyle: 'long' }),
}: WelcomePageViewProps) {
  // The tabs report a plain string. Looking it up among the examples turns it back into a
  // WelcomeTab without a cast, and a value that matches no example is ignored.
  const changeTab = (value: string) => {
    const example = WELCOME_EXAMPLES.find(({ tab }) => tab === value);
    if (example) onTabChange?.(example.tab);
  };
  // The panels get a tabIndex of -1, which keeps them out of the keyboard's tab order; they hold
  // nothing to operate.
  return (
    <OnboardingFrame className="max-w-[512px] tracking-[-0.02em]">
      <OnboardingHeading large title="Welcome to Ostral, the AI that does the work">
        Ostral doesn't just answer questions, it does the work.
      </OnboardingHeading>
      <Tabs
        value={activeTab}
        onValueChange={changeTab}
        className="overflow-hidden rounded-xl bg-card shadow-minimal"
      >
        <TabList data-slot="tabs-list" aria-label="Examples" className="gap-0 border-0">
          {WELCOME_EXAMPLES.map(({ tab, label, tabIcon: Icon }) => (
            <Tab
              key={tab}
              value={tab}
              data-slot="tabs-trigger"
              className="mb-0 h-10 flex-1 justify-center border-0 bg-foreground/4 ring-inset first:rounded-tl-xl last:rounded-tr-xl data-[state=active]:bg-transparent"
            >
              <Icon />
              {label}
            </Tab>
          ))}
        </TabList>
        {WELCOME_EXAMPLES.map((example) => (
          <TabPanel key={example.tab} value={example.tab} data-slot="tabs-content" tabIndex={-1}>
            <WelcomeExample script={example} todayLabel={todayLabel} />
          </TabPanel>
        ))}
      </Tabs>
      <OnboardingButton onClick={onContinue}>Start setup</OnboardingButton>
    </OnboardingFrame>
  );
}
