/*
 * Holds the scripted examples of the welcome page as plain data: for each tab a prompt, the steps
 * of the work and a result. The icons are elements made once and shared by several steps and
 * results. Nothing here is read from the user's accounts; names, counts and titles are fixed text.
 */
import { CalendarDays, Inbox, type LucideIcon, PenLine } from 'lucide-react';
import type { ReactNode } from 'react';
import { BrandMark } from '../brand-mark';

/**
 * Ties the examples to the state of the page that shows them. A new example needs its value here
 * before it can be added to the list.
 */
export type WelcomeTab = 'write-proposal' | 'triage-messages' | 'manage-calendar';

/**
 * The part of an example that is drawn inside its panel. The list adds to it what the tab itself
 * needs.
 */
export interface WelcomeScript {
  prompt: string;
  /**
   * Icons are finished elements here, unlike tabIcon in the list, which is a component that the
   * view draws itself. Labels serve as React keys and must differ within one script.
   */
  steps: { icon: ReactNode; label: string }[];
  result: { text: string; icon: ReactNode; title: string };
}

const mail = <BrandMark brand="gmail" className="size-5" />;

/**
 * The 17 is part of the drawing and does not follow the date. The colours are fixed as well, so
 * the icon looks the same in a light and a dark theme.
 */
const calendar = (
  <svg aria-hidden="true" viewBox="0 0 24 24" className="size-6">
    <rect x="2.5" y="2.5" width="19" height="19" rx="4" fill="#fff" stroke="#0002" />
    <path d="M2 6.5A4.5 4.5 0 0 1 6.5 2h11A4.5 4.5 0 0 1 22 6.5V8H2Z" fill="#f0483e" />
    <text x="12" y="18.5" textAnchor="middle" fontSize="9.5" fontWeight="600" fill="#2b2b2b">
      17
    </text>
  </svg>
);

/**
 * Stands for a written document, both as a step and as the result of one. The view sizes a
 * result's icon itself, at the same size as this one.
 */
const page = (
  <svg aria-hidden="true" viewBox="0 0 24 24" className="size-6">
    <path d="M6 2h8.5L20 7.5V20a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2Z" fill="#3b7ded" />
    <path d="M14.5 2 20 7.5h-5.5Z" fill="#a5c3f7" />
    <path d="M8 12h8M8 15h8M8 18h5" stroke="#fff" strokeWidth="1.3" strokeLinecap="round" />
  </svg>
);

/**
 * The order is that of the tabs on the page. Each tab value must occur once, since it is the React
 * key and also links a tab to its panel. An icon may repeat within a script, as mail does for
 * triage, because only the labels tell the steps apart.
 */
export const WELCOME_EXAMPLES: (WelcomeScript & { tab: WelcomeTab; label: string; tabIcon: LucideIcon })[] = [
  {
    tab: 'write-proposal',
    label: 'Write proposal',
    tabIcon: PenLine,
    prompt: 'Ostral, write a proposal for the client I just talked to',
    steps: [
      { icon: calendar, label: 'Check calendar for meeting details' },
      { icon: mail, label: 'Read past communication with client' },
      { icon: page, label: 'Write a proposal doc' },
    ],
    result: {
      text: "Done, I've drafted a proposal for you to review",
      icon: page,
      title: 'Acme corp proposal',
    },
  },
  {
    tab: 'triage-messages',
    label: 'Triage messages',
    tabIcon: Inbox,
    prompt: 'Ostral, draft replies to emails that need my attention',
    steps: [
      { icon: mail, label: 'Scan unread messages' },
      { icon: calendar, label: "Cross-reference with today's meetings" },
      { icon: mail, label: 'Draft replies for urgent items' },
    ],
    result: {
      text: 'Done — 3 messages need your attention, 2 replies drafted',
      icon: mail,
      title: 'Inbox summary',
    },
  },
  {
    tab: 'manage-calendar',
    label: 'Manage calendar',
    tabIcon: CalendarDays,
    prompt: 'Ostral, review my meetings this week and prep me',
    steps: [
      { icon: calendar, label: "Review this week's meetings" },
      { icon: mail, label: 'Pull context from related threads' },
      { icon: page, label: 'Create prep notes for each meeting' },
    ],
    result: {
      text: 'Done — prep notes ready for 4 meetings this week',
      icon: page,
      title: 'Weekly meeting prep',
    },
  },
];
