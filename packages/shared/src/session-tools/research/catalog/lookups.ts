/*
 * Declares four tools that each look up one known thing: a company, a person, a person's contact
 * details or an email address. The first two accept several partial identifiers, so their builders
 * refuse a call that has none and wrap the rest in the shapes the service takes. The other two
 * have one required argument, which the schema checks, and need no such refusal.
 */
import { fiberSpec } from '../fiber-tool-spec';
import { annotateValidateEmailResponse } from '../slimming/email-verdict';
import { flag, requiredText, text } from './fields';
import { givenText } from './filters';

/**
 * "Acme" becomes { value: "Acme" }. A missing or empty text gives undefined, so that no wrapper
 * around nothing is sent.
 */
const wrapped = (value?: string) => (value ? { value } : undefined);
/**
 * The identifier stays "linkedinUrl" even when the value is a bare slug, and the value is passed
 * on as given.
 */
const byLinkedinUrl = (value?: string) => (value ? { identifier: 'linkedinUrl', value } : undefined);

export const lookupCompany = fiberSpec({
  name: 'lookup_company',
  vendorPath: '/v1/kitchen-sink/company',
  description: `Resolve one company from partial data to a full profile: funding history, head count, technology stack, leadership, offices and industry.
It is for when neither the LinkedIn address nor the domain is at hand, and not for searching: with a known domain, search_companies with domains is more efficient. At least one identifier is required.`,
  schema: {
    companyDomain: text("The company's domain"),
    companyName: text("The company's name"),
    linkedinUrl: text("The company's LinkedIn address or slug"),
  },
  buildBody({ companyDomain, companyName, linkedinUrl }) {
    // Tests for falsy values, so empty strings count as missing. That matches the wrappers below,
    // which would turn them into undefined and leave a body without any identifier.
    if (!companyDomain && !companyName && !linkedinUrl)
      return { error: 'At least one identifier is required: companyDomain, companyName, or linkedinUrl.' };
    return {
      body: {
        companyDomain: wrapped(companyDomain),
        companyName: wrapped(companyName),
        companyIdentifier: byLinkedinUrl(linkedinUrl),
      },
    };
  },
  outputHint:
    '{ output: { company: { name, domain, linkedin_primary_slug, fundingHistory, employeeCount, techStack, leadership, locations, industry } } }',
});

export const lookupPerson = fiberSpec({
  name: 'lookup_person',
  vendorPath: '/v1/kitchen-sink/person',
  description: `Resolve one person from partial data to a full professional profile: work history, education, skills and current role.
It is not for searching: use search_people. With a known LinkedIn address, search_people or find_contact is more efficient; contact details come from find_contact. At least one of linkedinUrl, emailAddress or personName is required. Always include the profile link: linkedin.com/in/ followed by "primary_slug".`,
  schema: {
    linkedinUrl: text("The person's LinkedIn address or slug"),
    emailAddress: text("The person's email address"),
    personName: text("The person's full name"),
    companyName: text('Name of the current employer, to tell namesakes apart'),
    companyDomain: text('Domain of the current employer, to tell namesakes apart'),
  },
  buildBody({ linkedinUrl, emailAddress, personName, companyName, companyDomain }) {
    // The employer's name and domain do not count as identifiers: they only tell namesakes apart,
    // so a call with just those is refused.
    if (!linkedinUrl && !emailAddress && !personName)
      return { error: 'At least one identifier is required: linkedinUrl, emailAddress, or personName.' };
    // The shapes differ by field: the email address goes as plain text, the names and the domain
    // inside a value object, and the LinkedIn address with its identifier kind.
    return {
      body: {
        profileIdentifier: byLinkedinUrl(linkedinUrl),
        emailAddress: givenText(emailAddress),
        personName: wrapped(personName),
        companyName: wrapped(companyName),
        companyDomain: wrapped(companyDomain),
      },
    };
  },
  outputHint: '{ output: { person: { name, primary_slug, currentRole, workHistory, education, skills } } }',
});

export const findContact = fiberSpec({
  name: 'find_contact',
  vendorPath: '/v1/contact-details/single',
  description: `Find a person's work emails, personal emails and phone numbers, with their validation status.
For lead enrichment and outreach preparation. All three kinds are fetched unless a flag is false. Always include what was found in your answer.`,
  schema: {
    linkedinUrl: requiredText("The person's LinkedIn address or slug"),
    getWorkEmails: flag('Default: true'),
    getPersonalEmails: flag('Default: true'),
    getPhoneNumbers: flag('Default: true'),
  },
  // The defaults replace only undefined, so an explicit false is kept and all three flags are
  // always sent. To fetch phone numbers alone, the agent must set both email flags to false.
  buildBody: ({ linkedinUrl, getWorkEmails = true, getPersonalEmails = true, getPhoneNumbers = true }) => ({
    body: { linkedinUrl, enrichmentType: { getWorkEmails, getPersonalEmails, getPhoneNumbers } },
  }),
  outputHint:
    '{ output: { workEmails: string[], personalEmails: string[], phoneNumbers: string[], validationStatus } }',
});

/**
 * No body builder is given here, and the response goes through annotateValidateEmailResponse. The
 * description names "false_positive_risk" and "caveat" literally, so those names must stay the
 * same in the answer, the description and the hint.
 */
export const validateEmail = fiberSpec({
  name: 'validate_email',
  vendorPath: '/v1/validate-email/single',
  description: `Check whether an email address is deliverable.
Returns a verdict (ok, undeliverable or risky), a deliverability score, and flags for catch-all, disposable and role-based addresses.

When the answer has "false_positive_risk" true, pass its "caveat" on to the user: a hosted business domain may accept any local part, so an ok verdict can hide a mailbox that does not exist.`,
  schema: { email: requiredText('The address to check') },
  transformResponse: annotateValidateEmailResponse,
  outputHint:
    '{ output: { verdict: "ok"|"undeliverable"|"risky", score, isCatchAll, isDisposable, isRoleBased, false_positive_risk?, caveat? } }',
});
