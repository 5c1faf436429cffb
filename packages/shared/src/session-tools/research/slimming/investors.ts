/*
 * Trims investor search results by removing bulky fields and capping the two lists inside each
 * investor. Fields that are not named here pass through.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { each, keeping, ofList, ofRecord, reshape, shapeOutput, without } from './shapers';

const MAX_INVESTOR_STAGES = 5;
const MAX_RECENT_INVESTMENTS = 5;
const INVESTOR_STRIP_FIELDS = [
  'logoUrl',
  'facebookUrl',
  'xUrl',
  'crunchbaseSlug',
  'closedOn',
  'leadInvestmentRate',
];

/**
 * A stage without a numeric count sorts as 0, after those with a positive one.
 */
function totalCountOf(stage: unknown): number {
  return isRecord(stage) && typeof stage.totalCount === 'number' ? stage.totalCount : 0;
}

const topStages = each(keeping(['stage', 'totalCount', 'leadCount']), MAX_INVESTOR_STAGES);

const slimInvestor = ofRecord((investor) =>
  reshape(without(investor, INVESTOR_STRIP_FIELDS), {
    investmentsByStage: ofList((stages) =>
      topStages(stages.toSorted((a, b) => totalCountOf(b) - totalCountOf(a))),
    ),
    recentInvestments: each(
      keeping(['orgName', 'roundType', 'roundDate', 'roundRaisedUSD']),
      MAX_RECENT_INVESTMENTS,
    ),
  }),
);

export function slimFiberInvestorResponse(reply: unknown): unknown {
  return shapeOutput(reply, (output) => reshape(output, { investors: each(slimInvestor) }));
}
