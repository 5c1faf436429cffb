/** A tilde stands for at most one character of any kind. */
const projectEmojiRules: readonly (readonly [emoji: string, words: string])[] = [
  ['🐛', 'bug defect regression'],
  ['🚀', 'ship launch release rollout deploy'],
  ['💡', 'idea brainstorm'],
  ['🗺️', 'roadmap plan planning sprint backlog'],
  ['📐', 'spec specification design~doc rfc'],
  ['🎨', 'design ux ui figma'],
  ['✍️', 'write writing writeup draft essay blog post article copy'],
  ['📚', 'read reading book paper literature'],
  ['🔬', 'research study investigate investigation'],
  ['🧪', 'experiment test trial ab~test'],
  ['📊', 'metric kpi dashboard analytics stat report'],
  ['🗃️', 'data sql query warehouse pipeline etl'],
  ['📧', 'email inbox mail gmail'],
  ['💬', 'message chat slack dm whatsapp telegram imessage sms'],
  ['📞', 'call meeting standup sync 11 1-1 onboarding interview'],
  ['📅', 'calendar schedule agenda'],
  ['📝', 'note notion notepad journal log'],
  ['✅', 'task todo checklist action~item'],
  ['🔒', 'security auth secret password vault compliance privacy'],
  ['🚨', 'incident outage alert on~call page sev'],
  ['💻', 'code coding engineer engineering dev repo github pr pull~request commit merge'],
  ['🛠️', 'api backend server service microservice infra infrastructure devops'],
  ['🌐', 'frontend web website html css react'],
  ['📱', 'mobile ios android app iphone'],
  ['🤖', 'ai ml llm gpt claude model prompt agent'],
  ['👥', 'hire hiring recruit recruiting candidate job'],
  ['👥', 'people team culture hr 1on1'],
  ['🤝', 'client customer account crm cs cx'],
  ['💼', 'sales deal pipeline prospect outreach'],
  ['📣', 'marketing campaign growth seo brand ad ads content'],
  ['🎤', 'community event conference meetup talk'],
  ['💸', 'investor fundrais raise vc board cap~table'],
  ['💰', 'finance budget expense invoice payroll tax accounting bookkeep'],
  ['⚖️', 'legal contract nda terms policy gdpr patent'],
  ['✈️', 'travel trip flight hotel itinerary vacation holiday'],
  ['🏠', 'home house apartment move moving landlord rental'],
  ['🚗', 'car drive driving garage vehicle auto'],
  ['🏥', 'health doctor appointment medical prescription dentist'],
  ['💪', 'fitness gym workout run running cycle cycling train training'],
  ['🍽️', 'food cook cooking recipe meal grocery groceries'],
  ['☕', 'coffee cafe barista'],
  ['🛒', 'shop shopping buy order amazon cart purchase'],
  ['🎵', 'music song playlist spotify album concert'],
  ['🎬', 'movie film video tv show series youtube'],
  ['🎮', 'game gaming play stream twitch'],
  ['👨‍👩‍👧', 'family kid kids child children baby parent dad mom'],
  ['🐶', 'pet dog cat puppy'],
  ['🌱', 'garden plant grow gardening outdoor'],
  ['⛅', 'weather climate forecast rain snow storm'],
  ['🎨', 'idea inspiration creative art'],
  ['🎉', 'birthday gift present party celebrate'],
  ['🌱', 'personal life goal habit journal'],
  ['🔁', 'weekly monthly yearly review retro'],
  ['📋', 'template boilerplate starter'],
];

/**
 * Tried from left to right once no suited emoji is free, so the order is one of preference. The
 * string is split at single spaces, and a double space would add an empty entry.
 */
const fallbackProjectEmojis = '📌 ⭐ 🌟 🍀 🔥 💎 🌈 🎯 🎪 🪴 🌊 🌙 🌸 🎈 🪐 🍋 🍉 🍇 🥝 🐝 🐳 🐙 🦊 🦉'.split(
  ' ',
);

/**
 * Builds one pattern from a rule's words: spaces separate alternatives, a tilde becomes an
 * optional character, and a plural "s" is allowed. So "design~doc" matches "design doc",
 * "design-docs" and "designdoc", while the word boundaries keep "test" from matching "latest".
 * Words go in unescaped, so a character special to regular expressions would act as one.
 */
function mentionsAny(title: string, words: string): boolean {
  return new RegExp(`\\b(?:${words.replaceAll(' ', '|').replaceAll('~', '.?')})s?\\b`, 'i').test(title);
}

/** An emoji that suits the title and, where there is a choice, that no other project uses. */
export function chooseProjectEmoji(title: string, inUse: ReadonlySet<string | null>): string {
  // The result follows the order of the rules, not of the title: "Launch bugs" gives 🐛 before 🚀.
  const suited = projectEmojiRules.filter(([, words]) => mentionsAny(title, words)).map(([emoji]) => emoji);
  // A free fallback is preferred to repeating a suited emoji: "Bugs" gets 📌 when 🐛 is taken. Once
  // everything is in use, the first suited emoji is repeated, or 📌 if none suits.
  return [...suited, ...fallbackProjectEmojis].find((emoji) => !inUse.has(emoji)) ?? suited[0] ?? '📌';
}
