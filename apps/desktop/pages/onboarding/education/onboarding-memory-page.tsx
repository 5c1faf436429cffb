/*
 * Shows three sample memories as a fan of tilted cards during onboarding. The pose of each card
 * sits in the data beside its text, and the card component turns it into a transform and a
 * stacking class. The button moves on through `goToStep`, which stores the automations step first.
 */
import { CalendarClock, type LucideIcon, PenLine, Users } from 'lucide-react';
import { cn } from '../../ui/cn';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { goToStep } from '../onboarding-step';

interface MemoryExample {
  icon: LucideIcon;
  title: string;
  body: string;
  /**
   * Degrees, clockwise when positive: -6 tips the first card to the left and 6 tips the last to
   * the right.
   */
  rotate: number;
  translateX: number;
  /**
   * Pixels, downward when positive, so -4 lifts the middle card while 8 and 10 lower its
   * neighbours.
   */
  translateY: number;
  /**
   * A whole class name, not a number. The middle card's z-2 keeps it above the z-1 cards where
   * tilted corners overlap.
   */
  z: string;
}

const MEMORY_EXAMPLES: MemoryExample[] = [
  {
    icon: CalendarClock,
    title: 'Scheduling',
    body: 'No meetings before 10. Keep Friday afternoons free, and default to 25 minutes.',
    rotate: -6,
    translateX: 8,
    translateY: 8,
    z: 'z-1',
  },
  {
    icon: PenLine,
    title: 'Writing style',
    body: 'Short and warm. Lead with the ask, skip the exclamation marks, sign off with my first name.',
    rotate: 1,
    translateX: 0,
    translateY: -4,
    z: 'z-2',
  },
  {
    icon: Users,
    title: 'Key clients',
    body: 'Acme renews in March. Dana makes the decisions and prefers a call to a long email.',
    rotate: 6,
    translateX: -2,
    translateY: 10,
    z: 'z-1',
  },
];

function MemoryExampleCard({ icon: Icon, title, body, rotate, translateX, translateY, z }: MemoryExample) {
  // Translating before rotating in the list keeps the offsets along the screen's axes; in the
  // other order they would turn with the card.
  return (
    <li
      className={cn('h-[168px] w-40 shrink-0 rounded-xl border bg-background p-3.5 text-xs shadow-sm', z)}
      style={{ transform: `translate(${translateX}px, ${translateY}px) rotate(${rotate}deg)` }}
    >
      <p className="flex items-center gap-2 font-semibold">
        <span className="grid size-5 place-items-center rounded-sm bg-muted">
          <Icon className="size-3" />
        </span>
        {title}
      </p>
      <p className="mt-2.5 text-muted-foreground leading-relaxed">{body}</p>
    </li>
  );
}

export function OnboardingMemoryPage() {
  return (
    <OnboardingFrame>
      <OnboardingHeading large title="Teach Ostral about your world">
        Do you manage your work in a specific way? Just tell Ostral and it will remember it!
      </OnboardingHeading>
      <ul className="flex justify-center pt-3 pb-6">
        {MEMORY_EXAMPLES.map((example) => (
          <MemoryExampleCard key={example.title} {...example} />
        ))}
      </ul>
      <OnboardingButton onClick={() => goToStep('automations')}>Continue to automations</OnboardingButton>
    </OnboardingFrame>
  );
}
