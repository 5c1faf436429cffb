/** To the second, so that the agent can tell versions of a file apart. */
export const timeOfChange = (at: number) =>
  new Date(at).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'medium' });
