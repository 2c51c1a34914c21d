// Runs the server, which restarts when its code changes, and the client with hot reload. Both end together.
import { spawn } from 'node:child_process'

const tools = ['tsx watch --clear-screen=false server/main.ts', 'vite'].map((command) =>
  spawn(`npx --no-install ${command}`, { shell: true, stdio: 'inherit' }),
)
for (const tool of tools) tool.on('close', () => tools.forEach((other) => other.kill()))
// Ctrl+C reaches both tools by itself; this process ends after them.
process.on('SIGINT', () => {})
