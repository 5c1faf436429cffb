/** Which workspace each window shows, in the order the windows were registered. */
export class WorkspaceWindowRegistry {
  readonly #workspaceByWindow = new Map<number, string>();

  get size(): number {
    return this.#workspaceByWindow.size;
  }

  hasWindows(): boolean {
    return this.size > 0;
  }

  register(windowId: number, workspaceId: string): void {
    this.#workspaceByWindow.set(windowId, workspaceId);
  }

  unregister(windowId: number): void {
    this.#workspaceByWindow.delete(windowId);
  }

  getWorkspaceForWindow(windowId: number): string | undefined {
    return this.#workspaceByWindow.get(windowId);
  }

  getWindowByWorkspace(workspaceId: string): number | undefined {
    return this.getAllWindowsForWorkspace(workspaceId)[0];
  }

  getAllWindowsForWorkspace(workspaceId: string): number[] {
    return this.getAllWindowIds().filter((windowId) => this.getWorkspaceForWindow(windowId) === workspaceId);
  }

  getAllWindowIds(): number[] {
    return [...this.#workspaceByWindow.keys()];
  }

  /** False when the window is not registered. */
  updateWorkspace(windowId: number, workspaceId: string): boolean {
    if (!this.#workspaceByWindow.has(windowId)) return false;
    this.register(windowId, workspaceId);
    return true;
  }

  /** Moves every window whose workspace is gone to the fallback. */
  reassignWorkspaceIds(validIds: ReadonlySet<string>, fallbackId: string): void {
    for (const [windowId, workspaceId] of this.#workspaceByWindow) {
      if (!validIds.has(workspaceId)) this.register(windowId, fallbackId);
    }
  }
}
