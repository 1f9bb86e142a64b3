import { TriangleAlert } from 'lucide-react'
import { useSnapshot } from '../base/snapshots'
import './HotkeyProblems.css'

/** Why a chosen hotkey has no effect: another program has it, or the keyboard doesn't. */
export function HotkeyProblems() {
  const problems = useSnapshot(({ permissions }) => permissions.notes)
  return (
    <div className="hotkey-problems" role="status">
      {problems.map(problem => (
        <p key={problem}>
          <TriangleAlert size={14} aria-hidden />
          {problem}
        </p>
      ))}
    </div>
  )
}
