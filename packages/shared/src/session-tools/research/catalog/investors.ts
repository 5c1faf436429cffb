/*
 * Declares the investor search tool and maps its flat arguments to the nested body that the
 * service takes. Type, location, quality and domain filters go under searchParams, while page size
 * and cursor sit beside it. No filter is required, and the builder returns a body for all
 * arguments that pass the schema.
 */
import { fiberSpec } from '../fiber-tool-spec';
import { fiberPageSizeField, flag, oneOf, text, texts } from './fields';
import { givenList, givenText } from './filters';

/**
 * Feeds the description, the field's text and the value sent, so one edit changes all three.
 */
const DEFAULT_PAGE_SIZE = 10;

export const searchInvestors = fiberSpec({
  name: 'search_investors',
  vendorPath: '/v1/investor-search',
  description: `Find angels, VC firms and accelerators by type, location and quality.
Returns portfolio details, top investment stages and recent deals. Set investorType and countries, add states for a finer location, and isTopVc for top firms only. Filtering by portfolio industry or investment thesis is not supported.

A page holds ${DEFAULT_PAGE_SIZE} by default and at most 25: start small and page with cursor. Always include the investors' LinkedIn addresses.`,
  schema: {
    investorType: oneOf(
      ['person', 'organization', 'either'],
      'Angels and individuals, firms (VC firms, accelerators, corporates), or both',
    ),
    countries: texts('Three-letter ISO codes of the countries where investors are based'),
    states: texts('State or province names'),
    isTopVc: flag('Top-tier VC firms only'),
    domains: texts('Specific investor domains'),
    pageSize: fiberPageSizeField(DEFAULT_PAGE_SIZE, 25),
    cursor: text('Cursor from the previous response. Repeat the filters with it.'),
  },
  // The filters are sent along with the cursor, which is why the cursor's description asks the
  // agent to repeat them. Countries become an anyOf entry under countryCode, so ["USA"] is sent as
  // { anyOf: ["USA"] }; an empty cursor becomes undefined and asks for the first page.
  buildBody: ({
    investorType,
    countries,
    states,
    isTopVc,
    domains,
    pageSize = DEFAULT_PAGE_SIZE,
    cursor,
  }) => ({
    body: {
      searchParams: {
        investorType,
        countryCode: countries && { anyOf: countries },
        stateName: states && { anyOf: states },
        isTopVc,
        domains: givenList(domains),
      },
      pageSize,
      cursor: givenText(cursor),
    },
  }),
  responseHandler: { kind: 'slim-investor' },
  outputHint:
    'slimmed: { output: { investors: Array<{ name, type, linkedinUrl, investmentsByStage }>, cursor?: string } }',
});
