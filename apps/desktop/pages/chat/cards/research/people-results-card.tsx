/*
 * Draws the people of a search, a lookup or a contact call as a folding list. readPerson brings
 * each raw record into one shape, and a row shows the parts of it that are present. The calls
 * share this card, and the slug decides only its title.
 */
import { Contact, type LucideIcon, Mail, Phone, User } from 'lucide-react';
import { type Person, readPerson } from './person';
import { type Fields, withUnit } from './reply-fields';
import { ResultImage, ResultLink, ResultList } from './result-list';

/**
 * "Ada King Lovelace" gives "AK". Destructuring takes a whole code point, so a letter outside the
 * basic plane is not cut in half.
 */
function initialsOf(name: string): string {
  return name
    .split(/\s+/)
    .slice(0, 2)
    .map(([letter]) => letter)
    .join('')
    .toUpperCase();
}

/**
 * Without text the icon goes too, so no envelope or phone stands alone.
 */
function Detail({ icon: Icon, text }: { icon?: LucideIcon; text: string | undefined }) {
  if (!text) return null;
  return (
    <span className="flex min-w-0 items-center gap-1">
      {Icon && <Icon className="size-3 shrink-0" />}
      <span className="select-text truncate">{text}</span>
    </span>
  );
}

function PersonRow({
  person: { name, photoUrl, headline, location, email, phone, profileUrl },
}: {
  person: Person;
}) {
  return (
    <>
      <div
        data-fiber-contact-avatar="true"
        className="grid size-12 shrink-0 place-items-center overflow-hidden rounded-lg bg-muted font-medium text-muted-foreground"
      >
        <ResultImage
          data-fiber-contact-image="true"
          src={photoUrl}
          alt={name ? `Photo of ${name}` : 'Profile photo'}
          className="size-12 object-cover"
          fallback={name ? initialsOf(name) : <User className="size-5" />}
        />
      </div>
      <div className="min-w-0 flex-1">
        <p className="truncate font-semibold">{name ?? 'Unknown contact'}</p>
        {headline && <p className="truncate">{headline}</p>}
        <p className="flex flex-wrap gap-x-3 text-muted-foreground text-xs">
          <Detail text={location} />
          <Detail icon={Mail} text={email} />
          <Detail icon={Phone} text={phone} />
        </p>
      </div>
      <ResultLink url={profileUrl}>Open LinkedIn</ResultLink>
    </>
  );
}

export function PeopleResultsCard({ slug, records }: { slug: string; records: Fields[] }) {
  const row = (record: Fields) => <PersonRow person={readPerson(record)} />;
  return (
    <ResultList
      data-fiber-contact-card="true"
      icon={Contact}
      title={slug === 'search_people' ? 'People' : 'Contact'}
      subtitle={records.length === 1 ? undefined : withUnit(records.length, 'results')}
      itemLabel="people"
      rows={records.map(row)}
    />
  );
}
