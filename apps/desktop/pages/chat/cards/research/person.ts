import { fieldsOf, firstNonBlankString, listOf, recordsOf } from '@ostral/core/json/loose-values';
import { type Fields, firstUrl, joinParts } from './reply-fields';

/** An entry of a contact list is a text, or a record that holds it. */
function firstContact(...lists: unknown[]): string | undefined {
  return firstNonBlankString(
    ...lists.flatMap(listOf).flatMap((entry) => [entry, fieldsOf(entry).email, fieldsOf(entry).number]),
  );
}

/** Search results, profiles and contact details name the same things differently. */
export function readPerson(record: Fields) {
  const currentExperience = recordsOf(record.experiences).find(
    (experience) => experience.is_current === true,
  );
  const role = fieldsOf(record.current_role ?? record.currentRole ?? record.current_job ?? currentExperience);
  const slug = firstNonBlankString(record.primary_slug);
  return {
    name: firstNonBlankString(record.name),
    photoUrl: firstUrl(record.profile_pic, record.photoUrl),
    headline: joinParts(
      [firstNonBlankString(role.title), firstNonBlankString(role.company, role.company_name)],
      ' at ',
    ),
    location: firstNonBlankString(record.locality, record.location),
    email: firstContact(record.workEmails, record.emails, record.personalEmails),
    phone: firstContact(record.phoneNumbers),
    profileUrl: firstUrl(
      record.linkedinUrl,
      record.url,
      slug && `https://www.linkedin.com/in/${encodeURIComponent(slug)}`,
    ),
  };
}

export type Person = ReturnType<typeof readPerson>;

/** The records that say anything about somebody. A lookup that found nothing still answers a record. */
export function peopleIn(...candidates: unknown[]): Fields[] {
  return recordsOf(candidates.flat()).filter((record) => Object.values(readPerson(record)).some(Boolean));
}
