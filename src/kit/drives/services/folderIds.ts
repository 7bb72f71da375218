// Finds or creates folders by path. Transfers that run in parallel never create one twice.

/** `Id` is whatever the drive addresses a folder by. */
export class FolderIds<Id = string> {
  private readonly known = new Map<string, Id>();
  private readonly underWay = new Map<string, Promise<Id>>();

  constructor(
    private readonly rootId: Id,
    private readonly findOrMake: (parent: string[], name: string) => Promise<Id>,
    /** Whether ids are cached. Otherwise only requests that run at the same time share one. */
    private readonly remembers = false,
  ) {}

  async idOf(names: readonly string[]): Promise<Id> {
    const name = names.at(-1);
    if (name === undefined) return this.rootId;
    const path = names.join("/");
    const found = this.known.get(path) ?? this.underWay.get(path);
    if (found) return found;
    const id = this.findOrMake(names.slice(0, -1), name);
    this.underWay.set(path, id);
    try {
      if (this.remembers) this.known.set(path, await id);
      return await id;
    } finally {
      this.underWay.delete(path);
    }
  }

  /** Runs an operation in a folder. If it fails, the folder may be gone, so the cached ids are dropped. */
  async within<Result>(names: readonly string[], work: (id: Id) => Promise<Result>): Promise<Result> {
    try {
      return await work(await this.idOf(names));
    } catch (error) {
      this.forget();
      throw error;
    }
  }

  forget(): void {
    this.known.clear();
  }
}
