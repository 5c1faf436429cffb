/** Of one character, in UTF-8. */
const ESCAPE = /%[0-7][\da-f]|%[c-f][\da-f](?:%[89ab][\da-f])+/gi;

/** What is no escape stays as it is, such as the "%" of "50%MeOH%20run.csv". */
export function percentDecode(text: string): string {
  return text.replace(ESCAPE, (sign) => {
    try {
      return decodeURIComponent(sign);
    } catch {
      return sign;
    }
  });
}
