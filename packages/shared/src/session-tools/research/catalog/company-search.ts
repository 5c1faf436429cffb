/*
 * Turns the arguments of a structured company search into a request body for the search service
 * and declares the tool around it. The schema fixes the shape of the arguments, and
 * buildCompanySearchBody takes them from there: a cursor goes straight out, a reversed head count
 * or a lack of filters gives an error, and otherwise the filters are built, the exclusions merged
 * in and the page size added. The filter helpers give undefined for what was not given, and the
 * check for at least one filter rests on that.
 */
import { z } from 'zod';
import { type ArgsOf, type BuildResult, fiberSpec } from '../fiber-tool-spec';
import { amount, fiberCursorField, fiberPageSizeField, text, texts } from './fields';
import { anyOf, bounds, givenFields, givenList, givenText, reversedRange } from './filters';

/**
 * Used for the text that tells the agent the default and for the value sent, so the two agree.
 */
const DEFAULT_PAGE_SIZE = 10;
/** The only head counts that the service can filter by. */
const EMPLOYEE_BUCKETS = [0, 1, 10, 50, 200, 500, 1000, 5000, 10_000];

/**
 * The values listed in the descriptions are guidance only: texts accepts any strings, so an
 * unknown industry or stage passes validation. The minimum of 1 on the head counts matters to
 * employeeRange, whose && tests would treat 0 as not given.
 */
const schema = {
  keywords: texts('Words to match in company descriptions'),
  countries: texts('Three-letter ISO codes of the headquarters country (e.g. "USA")'),
  states: texts('State or province names of the headquarters'),
  industries: texts(
    'Exact values: "Administrative Services", "Aerospace & Military", "Artificial Intelligence", "Arts & Music", "Automotive", "Business Services", "Cloud", "Construction", "Consulting", "Consumer Goods", "Consumer Services", "Design", "Education", "Energy", "Entertainment", "Environmental", "Events", "Farming & Agriculture", "Finance", "Food & Beverage", "Gaming", "Government", "Hardware", "Healthcare", "Hospitality", "Industrials", "Information Technology", "Insurance", "Legal", "Life Sciences", "Logistics", "Manufacturing", "Marketing & Advertising", "Media", "Mining", "Nonprofit", "Publishing", "Real Estate", "Retail", "Science & Engineering", "Security", "Software", "Sports", "Telecom", "Trade", "Transportation", "Travel & Tourism", "Utilities", "Venture Capital"',
  ),
  stages: texts(
    'Funding stages: "no_funding_yet", "pre_seed", "seed", "series_a", "series_b", "series_c", "series_d", "series_e", "series_f", "series_g", "series_h", "series_i", "series_j", "private_equity", "venture_other", "acquired", "public", "closed", "unknown"',
  ),
  employeeMin: z.number().int().min(1).optional().describe('Minimum employee count'),
  employeeMax: z.number().int().min(1).optional().describe('Maximum employee count'),
  domains: texts('Specific company domains'),
  accelerators: texts(
    'Accelerators, such as "ycombinator", "techstars", "antler", "sosv", "plug_and_play", "a16z_speedrun", "neo", "south_park_commons"',
  ),
  acceleratorBatches: texts('Batches such as "W26" or "S25". Use with a single accelerator.'),
  totalFundingMin: amount('Minimum total funding in USD'),
  totalFundingMax: amount('Maximum total funding in USD'),
  foundedAfter: text('YYYY-MM-DD'),
  foundedBefore: text('YYYY-MM-DD'),
  technologies: texts('Technologies that the company uses'),
  excludeTechnologies: texts('Technologies to exclude'),
  excludeKeywords: texts('Keywords to exclude'),
  status: texts('"active", "acquired" or "closed"'),
  pageSize: fiberPageSizeField(DEFAULT_PAGE_SIZE),
  cursor: fiberCursorField,
};

type Args = ArgsOf<typeof schema>;

/** Widens the range to whole buckets. Above the last one there is no upper bound, or larger companies would be lost. */
function employeeRange({ employeeMin, employeeMax }: Args) {
  // The lower bound is exclusive, so it is the last bucket strictly below the minimum: 30 gives
  // 10, meaning 11 and up, and 1 gives 0. The upper bound is the first bucket that reaches the
  // maximum: 30 gives 50, and 20,000 finds none. The buckets must stay in ascending order for both
  // look-ups.
  return givenFields({
    lowerBoundExclusive: employeeMin && EMPLOYEE_BUCKETS.findLast((bucket) => bucket < employeeMin),
    upperBoundInclusive: employeeMax && EMPLOYEE_BUCKETS.find((bucket) => bucket >= employeeMax),
  });
}

/**
 * Holds positive filters only and is undefined when none was given, which the caller reads as a
 * refusal. An exclusion added here would pass for a search filter.
 */
function buildCompanyFilters(args: Args) {
  const batches = givenList(args.acceleratorBatches);
  // The same selection goes to each accelerator named, so batches given without an accelerator
  // have no effect. With "ycombinator" and "W26" the entry is that name plus the strategy for only
  // these batches, listing "W26".
  const batchSelection = batches ? { strategy: 'only-these-batches', batches } : { strategy: 'all-batches' };
  const founded = bounds(givenText(args.foundedAfter), givenText(args.foundedBefore));
  return givenFields({
    keywords: givenFields({ containsAny: givenList(args.keywords) }),
    headquartersCountryCode: anyOf(args.countries),
    headquartersStateName: anyOf(args.states),
    industriesV2: anyOf(args.industries),
    stage: anyOf(args.stages),
    employeeCountV2: employeeRange(args),
    domains: givenList(args.domains),
    acceleratorsV2: anyOf(args.accelerators?.map((acceleratorName) => ({ acceleratorName, batchSelection }))),
    totalFundingUSD: bounds(args.totalFundingMin, args.totalFundingMax),
    foundedOn: founded && { strategy: 'absolute', range: founded },
    technologiesV2: anyOf(args.technologies),
    status: anyOf(args.status),
  });
}

function buildCompanySearchBody(args: Args): BuildResult {
  // A cursor replaces the whole search: filters and page size given beside it are not sent, nor
  // are they checked. This must come first, or a call with a cursor alone would be refused for
  // having no filter.
  if (args.cursor) return { body: { searchParams: {}, cursor: args.cursor } };
  // Compares the numbers as given, before they are widened. A minimum of 30 with a maximum of 20
  // would otherwise become the plausible range of 11 to 50.
  const refusal = reversedRange('employee', args.employeeMin, args.employeeMax);
  if (refusal) return refusal;
  const filters = buildCompanyFilters(args);
  if (!filters)
    return {
      error:
        'At least one positive search filter is required. Provide keywords, countries, stages, accelerators, etc. (excludeKeywords alone is not sufficient).',
    };
  // Exclusions join only after the check for a positive filter. The spread copies the filters
  // first, so the two keys below it replace their entries with merged ones; spreading an undefined
  // entry adds nothing, and a key with neither side given stays undefined.
  const searchParams = {
    ...filters,
    keywords: givenFields({ ...filters.keywords, containsNone: givenList(args.excludeKeywords) }),
    technologiesV2: givenFields({ ...filters.technologiesV2, noneOf: givenList(args.excludeTechnologies) }),
  };
  return { body: { searchParams, pageSize: args.pageSize ?? DEFAULT_PAGE_SIZE } };
}

/**
 * The page sizes in this description, 10 and 1000, are typed out, so they must be changed by hand
 * along with DEFAULT_PAGE_SIZE and the maximum in fiberPageSizeField.
 */
export const searchCompanies = fiberSpec({
  name: 'search_companies',
  vendorPath: '/v1/company-search',
  description: `Search companies by structured filters: the primary tool for company research, lead generation and prospecting.
Prefer it to linkedin_search: it answers in one call, with no ID look-ups. It finds companies only; for people use search_people.

Filter by keywords, location, industry, funding stage and amount, head count, domain, accelerator and batch, founding date, technology and status. A page holds 10 by default and at most 1000.

Examples:
- { accelerators: ["ycombinator"], acceleratorBatches: ["W26"], employeeMax: 10 }
- { stages: ["series_a"], industries: ["Finance"], states: ["New York"] }
- { technologies: ["Snowflake"] }
- { stages: ["seed"], status: ["active"] }

Always include LinkedIn links in your output: linkedin.com/company/ followed by "linkedin_primary_slug". You may also use the social-media links that results often carry.`,
  schema,
  buildBody: buildCompanySearchBody,
  responseHandler: { kind: 'slim-search', entityType: 'company' },
  outputHint:
    'slimmed: { output: { data: Array<{ name, domain, linkedin_primary_slug, industry, employeeCount, fundingStage, description }>, cursor?: string } }',
});
