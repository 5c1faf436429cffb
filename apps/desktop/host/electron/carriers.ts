// Electron's own channels, each of which carries the name of one of the application's and its arguments.
export const REQUEST_CARRIER = 'ostral:request';
export const MESSAGE_CARRIER = 'ostral:message';
