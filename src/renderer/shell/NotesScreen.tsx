import { NotesView } from '../notes/NotesView'
import { FirstSteps } from '../onboarding/FirstSteps'

/** The main window's first view: the user's notes, and an introduction while they have none of their own. */
export function NotesScreen() {
  return <NotesView welcome={<FirstSteps />} />
}
