import { BESPOKE_SPECS } from './catalog/bespoke';
import { searchCompanies } from './catalog/company-search';
import { flightSearch } from './catalog/flights';
import { INSTAGRAM_SPECS, TIKTOK_SPECS } from './catalog/instagram-tiktok';
import { searchInvestors } from './catalog/investors';
import { searchJobs } from './catalog/jobs';
import { linkedinPostsSearch } from './catalog/linkedin';
import { findContact, lookupCompany, lookupPerson, validateEmail } from './catalog/lookups';
import { combinedSearch, searchMulti } from './catalog/natural-language-search';
import { searchPeople } from './catalog/people-search';
import { searchRealEstateListings } from './catalog/real-estate';
import { REDDIT_SPECS } from './catalog/reddit';
import { TWITTER_SPECS } from './catalog/twitter';
import { YOUTUBE_SPECS } from './catalog/youtube';
import type { FiberToolSpec } from './fiber-tool-spec';

/** In the order in which the agent is offered them. */
export const FIBER_TOOL_SPECS: readonly FiberToolSpec[] = [
  ...TWITTER_SPECS,
  ...INSTAGRAM_SPECS,
  ...TIKTOK_SPECS,
  ...REDDIT_SPECS,
  ...YOUTUBE_SPECS,
  linkedinPostsSearch,
  searchCompanies,
  searchPeople,
  combinedSearch,
  lookupCompany,
  lookupPerson,
  findContact,
  searchJobs,
  validateEmail,
  searchInvestors,
  searchRealEstateListings,
  searchMulti,
  flightSearch,
  ...BESPOKE_SPECS,
];
