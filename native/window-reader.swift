// Reads other applications' windows for the floating companion. Each line of its input is a question, which it answers
// with one line: {"value": ...} (null: no window) or {"error": "..."}. It ends with its input.
// It needs the Accessibility permission, and not the one for screen recording. Build: `npm run native`.
//
//   active-window
//   window-text PID MAX_CHARS MAX_NODES MAX_DEPTH TIMEOUT_MS

import AppKit
import ApplicationServices

func attribute(_ element: AXUIElement, _ name: String) -> CFTypeRef? {
  var value: CFTypeRef?
  return AXUIElementCopyAttributeValue(element, name as CFString, &value) == .success ? value : nil
}

func text(_ element: AXUIElement, _ name: String) -> String? {
  let value = (attribute(element, name) as? String)?.trimmingCharacters(in: .whitespacesAndNewlines)
  return value?.isEmpty == false ? value : nil
}

func children(_ element: AXUIElement) -> [AXUIElement] {
  attribute(element, kAXChildrenAttribute) as? [AXUIElement] ?? []
}

func focusedWindow(of pid: pid_t) -> AXUIElement? {
  guard let window = attribute(AXUIElementCreateApplication(pid), kAXFocusedWindowAttribute),
    CFGetTypeID(window) == AXUIElementGetTypeID()
  else { return nil }
  return (window as! AXUIElement)
}

/// Some browsers name the page as the window's document. The others keep it on a web area near the top.
func pageAddress(of window: AXUIElement) -> String? {
  if let document = text(window, kAXDocumentAttribute) { return document.hasPrefix("http") ? document : nil }
  var queue = [window]
  for _ in 0..<60 where !queue.isEmpty {
    let element = queue.removeFirst()
    let role = text(element, kAXRoleAttribute) ?? ""
    if role == "AXWebArea" {
      let address = (attribute(element, kAXURLAttribute) as? URL)?.absoluteString
      return address?.hasPrefix("http") == true ? address : nil
    }
    if ["AXWindow", "AXGroup", "AXSplitGroup", "AXTabGroup", "AXScrollArea"].contains(role) {
      queue += children(element)
    }
  }
  return nil
}

func readActiveWindow() -> [String: Any]? {
  guard let app = NSWorkspace.shared.frontmostApplication else { return nil }
  let pid = app.processIdentifier
  // Front to back. Ordinary windows lie on layer 0; the Dock has none of those.
  let onScreen = CGWindowListCopyWindowInfo([.optionOnScreenOnly, .excludeDesktopElements], kCGNullWindowID)
  let owned = (onScreen as? [[String: Any]] ?? []).filter {
    $0[kCGWindowOwnerPID as String] as? pid_t == pid && ($0[kCGWindowAlpha as String] as? Double ?? 0) > 0
  }
  let ordinary = owned.first { $0[kCGWindowLayer as String] as? Int == 0 }
  guard let info = ordinary ?? owned.first,
    let id = info[kCGWindowNumber as String] as? Int,
    let frame = info[kCGWindowBounds as String] as? [String: Double]
  else { return nil }

  let bounds: [String: Double] = [
    "x": frame["X"] ?? 0, "y": frame["Y"] ?? 0, "width": frame["Width"] ?? 0, "height": frame["Height"] ?? 0,
  ]
  let owner: [String: Any] = [
    "bundleId": app.bundleIdentifier ?? "", "name": app.localizedName ?? "",
    "processId": Int(pid), "path": app.bundleURL?.path ?? "",
  ]
  var answer: [String: Any] = ["id": id, "bounds": bounds, "owner": owner]
  if let window = focusedWindow(of: pid) {
    answer["title"] = text(window, kAXTitleAttribute)
    answer["url"] = pageAddress(of: window)
  }
  return answer
}

func readWindowText(pid: pid_t, maxChars: Int, maxNodes: Int, maxDepth: Int, timeoutMs: Int) -> [String: Any]? {
  let start = Date()
  func elapsedMs() -> Int { Int(Date().timeIntervalSince(start) * 1000) }
  guard let window = focusedWindow(of: pid) else { return nil }

  var stack = [(element: window, depth: 0)]
  var lines: [String] = []
  var length = 0
  var visited = 0
  var skippedDeepNodes = false
  while length < maxChars, visited < maxNodes, elapsedMs() < timeoutMs, let node = stack.popLast() {
    visited += 1
    if text(node.element, kAXSubroleAttribute) == "AXSecureTextField" { continue }
    if let line = text(node.element, kAXValueAttribute) ?? text(node.element, kAXTitleAttribute),
      line != lines.last
    {
      lines.append(line)
      length += line.count + 1
    }
    let below = children(node.element)
    if node.depth < maxDepth {
      stack += below.reversed().map { (element: $0, depth: node.depth + 1) }
    } else if !below.isEmpty {
      skippedDeepNodes = true
    }
  }
  return [
    "text": String(lines.joined(separator: "\n").prefix(maxChars)),
    "truncated": skippedDeepNodes || !stack.isEmpty || length > maxChars,
    "nodesVisited": visited,
    "elapsedMs": elapsedMs(),
  ]
}

func answer(_ question: String) -> [String: Any] {
  guard AXIsProcessTrusted() else { return ["error": "The Accessibility permission is missing"] }
  let words = question.split(separator: " ").map(String.init)
  let numbers = words.dropFirst().compactMap { Int($0) }
  let value: Any?
  switch (words.first ?? "", numbers.count) {
  case ("active-window", 0):
    value = readActiveWindow()
  case ("window-text", 5):
    value = readWindowText(
      pid: pid_t(numbers[0]), maxChars: numbers[1], maxNodes: numbers[2], maxDepth: numbers[3],
      timeoutMs: numbers[4])
  default:
    return ["error": "Unknown question"]
  }
  return ["value": value ?? NSNull()]
}

// Without this, every question to an application that hangs would take six seconds.
AXUIElementSetMessagingTimeout(AXUIElementCreateSystemWide(), 0.1)

// The main thread runs its loop, since only then does the system tell this process which application is frontmost.
Thread.detachNewThread {
  while let question = readLine() {
    DispatchQueue.main.sync {
      autoreleasepool {
        let line = try? JSONSerialization.data(withJSONObject: answer(question))
        FileHandle.standardOutput.write((line ?? Data(#"{"error":"Unreadable window"}"#.utf8)) + Data("\n".utf8))
      }
    }
  }
  exit(0)
}
// A loop without a source would end at once.
RunLoop.main.add(Port(), forMode: .default)
RunLoop.main.run()
