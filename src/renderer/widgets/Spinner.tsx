import { LoaderCircle } from 'lucide-react'
import './Spinner.css'

/** An icon that spins while something is running. The text beside it says what. */
export function Spinner({ size = 16 }: { size?: number }) {
  return <LoaderCircle className="spinner" size={size} aria-hidden />
}
