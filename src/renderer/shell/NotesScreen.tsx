import { NotesView } from '../notes/NotesView'
import { FirstSteps } from '../onboarding/FirstSteps'

/** The first thing that a user sees: their notes, and until there are any, what to do first. */
export function NotesScreen() {
  return <NotesView welcome={<FirstSteps />} />
}
