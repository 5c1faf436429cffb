/*
 * Draws small app marks as inline SVG from one table keyed by brand. An entry carries either a
 * path from simple-icons or a monogram written in the table itself, and the component looks the
 * entry up and chooses the drawing by which of the two it finds. The table's keys are also the
 * type of the `brand` prop, so a name without an entry does not compile.
 */
import {
  siGmail,
  siGooglecalendar,
  siGooglechrome,
  siGoogledrive,
  siGooglesheets,
  siHubspot,
  siImessage,
  siInstagram,
  siStripe,
} from 'simple-icons';
import { cn } from '../ui/cn';

/**
 * The union makes `path` and `monogram` alternatives, so testing for one key tells the compiler
 * which is there. `hex` has no leading #, which is added on drawing.
 */
type Mark = { title: string; hex: string } & ({ path: string } | { monogram: string });

/** A brand that the icon set does not carry is drawn as a monogram. */
const MARKS = {
  chrome: siGooglechrome,
  excel: { title: 'Excel', hex: '107C41', monogram: 'X' },
  gmail: siGmail,
  'google-calendar': siGooglecalendar,
  'google-drive': siGoogledrive,
  'google-sheets': siGooglesheets,
  hubspot: siHubspot,
  instagram: siInstagram,
  linkedin: { title: 'LinkedIn', hex: '0A66C2', monogram: 'in' },
  messages: siImessage,
  onedrive: { title: 'OneDrive', hex: '0078D4', monogram: 'O' },
  slack: { title: 'Slack', hex: '7C3085', monogram: 'S' },
  stripe: siStripe,
  teams: { title: 'Teams', hex: '5B5FC7', monogram: 'T' },
  word: { title: 'Word', hex: '185ABD', monogram: 'W' },
} satisfies Record<string, Mark>;

/**
 * `satisfies` checks the table yet keeps its literal keys; annotated as a Record, this type would
 * widen to string.
 */
export type Brand = keyof typeof MARKS;

/** The mark of an app that an example names. It needs no account, unlike the logos of the catalog. */
export function BrandMark({ brand, className }: { brand: Brand; className?: string }) {
  const mark: Mark = MARKS[brand];
  return (
    <svg
      role="img"
      aria-label={mark.title}
      viewBox="0 0 24 24"
      fill={`#${mark.hex}`}
      className={cn('size-4 shrink-0', className)}
    >
      {'path' in mark ? (
        <path d={mark.path} />
      ) : (
        <>
          <rect width="24" height="24" rx="5" />
          <text
            x="12"
            y="17.3"
            textAnchor="middle"
            fill="white"
            fontSize="15"
            className="font-bold font-sans"
          >
            {mark.monogram}
          </text>
        </>
      )}
    </svg>
  );
}
