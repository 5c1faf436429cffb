/*
 * Draws four rows that dim one after another when the tile turns active. Rows flagged as
 * subscriptions return to full strength and gain a dollar mark, while the others stay at 0.3.
 */
import { CENTRED_ROW, Line } from './skeleton-shapes';
import { Appearing, type PreviewTileProps, rowTop, ScannedRow, WorkflowPreview } from './workflow-preview';

const IS_SUBSCRIPTION = [true, false, true, false];
const LIST = { count: IS_SUBSCRIPTION.length, height: 22, gap: 8 };

export function SubscriptionScanPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props}>
      {IS_SUBSCRIPTION.map((isSubscription, index) => {
        // The rows take 4 × 22 + 3 × 8 = 112 of the 150 px, so the tops are 19, 49, 79 and 109,
        // distinct enough to be keys.
        const top = rowTop(index, LIST);
        return (
          <ScannedRow
            key={top}
            index={index}
            dip={0.35}
            end={isSubscription ? 1 : 0.3}
            className={CENTRED_ROW}
            style={{ top, width: 186, height: LIST.height }}
          >
            <div className="size-3 rounded-[3px] bg-foreground/10 text-center font-semibold text-[8px] text-foreground/70 leading-3">
              {isSubscription && <Appearing delay={0.55 + 0.07 * index}>$</Appearing>}
            </div>
            <Line />
            <Line width={28} strong />
          </ScannedRow>
        );
      })}
    </WorkflowPreview>
  );
}
