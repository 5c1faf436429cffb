/*
 * Animates a list being checked: each row gets a mark for its verdict and ends at a matching
 * opacity. The verdicts also set the number of rows, which the layout uses to place them.
 */
import { CENTRED_ROW, Line } from './skeleton-shapes';
import {
  Appearing,
  DrawnMark,
  type PreviewTileProps,
  rowTop,
  ScannedRow,
  WorkflowPreview,
} from './workflow-preview';

const VERDICTS = ['clean', 'risky', 'clean', 'dead', 'clean'] as const;
const END_OPACITY = { clean: 1, risky: 0.5, dead: 0.2 };
/**
 * Paths for a box of 10 by 10. A risky row has no path, as it shows a tilde, so it must be told
 * apart before this lookup.
 */
const MARKS = { clean: 'M2 5.5 4 7.5 8 3', dead: 'M3 3 7 7M7 3 3 7' };
const LIST = { count: VERDICTS.length, height: 18, gap: 7 };

export function AddressCheckPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props}>
      {VERDICTS.map((verdict, index) => {
        const top = rowTop(index, LIST);
        // The marks follow one another down the list, from 0.5 for the first row to 0.7 for the
        // fifth.
        const delay = 0.5 + 0.05 * index;
        return (
          <ScannedRow
            key={top}
            index={index}
            dip={0.3}
            end={END_OPACITY[verdict]}
            className={CENTRED_ROW}
            style={{ top, width: 140, height: LIST.height }}
          >
            <div className="grid size-2.5 place-content-center rounded-full bg-foreground/10 text-[8px] leading-none">
              {verdict === 'risky' ? (
                <Appearing delay={delay}>~</Appearing>
              ) : (
                <DrawnMark path={MARKS[verdict]} box={10} size={7} delay={delay} />
              )}
            </div>
            <Line />
            <Line width={20} />
          </ScannedRow>
        );
      })}
    </WorkflowPreview>
  );
}
