export default function CapsuleWindowRoot() {
  return null
}
