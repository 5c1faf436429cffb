const imageModelsBySession = new Map<string, string>();

/** The image model that the user chose for a session. The image tools read it at each call. */
export function getSessionImageModel(sessionId: string): string | undefined {
  return imageModelsBySession.get(sessionId);
}

export function setSessionImageModel(sessionId: string, model: string): void {
  imageModelsBySession.set(sessionId, model);
}

export function clearSessionImageModel(sessionId: string): void {
  imageModelsBySession.delete(sessionId);
}
