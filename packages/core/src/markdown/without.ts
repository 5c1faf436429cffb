/** Has the parser take these constructs of Markdown for text. */
export const without = (...constructs: string[]) =>
  function (this: { data: () => object }): void {
    const settings: { micromarkExtensions?: object[] } = this.data();
    const disabled = { disable: { null: constructs } };
    settings.micromarkExtensions = [...(settings.micromarkExtensions ?? []), disabled];
  };
