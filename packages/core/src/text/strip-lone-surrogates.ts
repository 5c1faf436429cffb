/** Replaces unpaired UTF-16 surrogates, which the model's API rejects as invalid JSON, with U+FFFD. */
export function stripLoneSurrogates(text: string): string {
  return text.isWellFormed() ? text : text.toWellFormed();
}
