/*
 * Lists fixed statements about storage, privacy and connected apps during onboarding, one icon row
 * each. The button moves on through `goToStep`, which stores the memory step and then navigates.
 */
import { HardDrive, KeyRound, type LucideIcon, Plug, Send } from 'lucide-react';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { goToStep } from '../onboarding-step';

interface SecurityPoint {
  icon: LucideIcon;
  /**
   * Also the React key of the row, so no two points may share a title.
   */
  title: string;
}

/**
 * Static text that no code compares with the app's behaviour, so a change in what is stored or
 * sent does not update it.
 */
const SECURITY_POINTS: SecurityPoint[] = [
  { icon: HardDrive, title: 'Your chats, files and personal memory are stored on this computer' },
  { icon: KeyRound, title: 'API keys and sign-in tokens are stored encrypted' },
  {
    icon: Send,
    title: 'Your messages, and what Ostral reads to answer them, go to the AI provider you choose',
  },
  { icon: Plug, title: 'You decide which apps to connect, and can disconnect them at any time' },
];

/**
 * `icon` is renamed because JSX takes a lower-case tag for an HTML element.
 */
function SecurityPointRow({ icon: Icon, title }: SecurityPoint) {
  return (
    <li className="flex items-center gap-3">
      <span className="grid size-8 shrink-0 place-items-center rounded-lg bg-muted">
        <Icon className="size-4 stroke-[1.5]" />
      </span>
      {title}
    </li>
  );
}

export function OnboardingSecurityPage() {
  return (
    <OnboardingFrame>
      <OnboardingHeading large title="Ostral is built with security and privacy in mind" />
      <ul className="grid gap-4 rounded-xl border bg-card p-4">
        {SECURITY_POINTS.map((point) => (
          <SecurityPointRow key={point.title} {...point} />
        ))}
      </ul>
      <OnboardingButton onClick={() => goToStep('memory')}>Continue to memory</OnboardingButton>
    </OnboardingFrame>
  );
}
