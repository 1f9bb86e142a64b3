export const runtime: Record<string, string> = {
  'Native runtime not started yet.': 'Native runtime not started yet.',
}
