const extensions = [".quavrelle", ".gp", ".gp3", ".gp4", ".gp5", ".gpx"];

const isOpenableFile = (argument: string) =>
  !argument.startsWith("-") && extensions.some((extension) => argument.toLowerCase().endsWith(extension));

/** The documents among command-line arguments, in order, each once. */
export const openablePathsFromArgv = (args: readonly string[]): string[] => [
  ...new Set(args.filter(isOpenableFile)),
];
