import { NotesView } from '../notes/NotesView'
import { FirstSteps } from '../onboarding/FirstSteps'

/** The first screen that users see: their notes, or an introduction as long as there are none. */
export function NotesScreen() {
  return <NotesView welcome={<FirstSteps />} />
}
