; Derivatives, also of vectors.
(in-package :maxima)

; Which entry {r, s}[[k]] is shows when k has a number.
(defun is-function-of-list (e) (and (is-unknown-function e) (some 'is-list (cdr e))))
(defun letter (x) (if (and (is-unknown x) (not (is-function-of-list x))) x (refuse "unknown-wrong" (from-maxima x))))
; One derives by x(t), too, but integrates by letters alone: integrate(x^2, h(x), {x, 0, 1}) is no area between both.
(defun letter-alone (x) (if (is-variable x) x (refuse "unknown-wrong" (from-maxima x))))

; {x, 0, 1}, or x alone.
(defun range-of (range) (if (is-list range) (cdr range) (list range)))

; Who names no letter means the only one.
(defun only-letter (f)
  (let ((letters (variables-in f))) (if (and letters (null (cdr letters))) (car letters) (refuse-unnamed letters))))
; sin x is a product of two letters, which shows when they are named.
(defun refuse-unnamed (letters)
  (if (cdr letters) (refuse "unknown-among" (from-maxima (make-list-of (reverse letters)))) (refuse "unknown-missing")))

; diff(f, x, 2) is the second derivative.
(defun with-orders (variables)
  (loop while variables
        collect (let ((variable (pop variables))) (if (integerp (car variables)) (make-list-of (list variable (pop variables))) variable))))

; x^n has a derivative by x and n, and one of order n.
(defun note-order (f variables)
  (loop for (x n) on variables
        when (and (is-variable x) (is-variable n) (parts-where (lambda (e) (and (is-call e 'mexpt) (involves (cadr e) x) (involves (caddr e) n))) f))
          do (note "order" (from-maxima (make-list-of (list x n))))))
(define |D| (f &rest variables)
  (note-order f variables)
  (dolist (variable (or (with-orders variables) (list (only-letter f))) f)
    (let ((range (range-of variable)))
      (cond ((is-list (car range)) (loop repeat (whole (or (cadr range) 1)) do (setq f (derivatives-by f (cdar range)))))
            ((eql (cadr range) 0))
            ((and (cadr range) (not (integerp (cadr range)))) (refuse "whole-number" (from-maxima (cadr range))))
            (t (setq f (derivative f (letter (car range)) (or (cadr range) 1))))))))

; By each of several letters: of a list, a matrix with a row for each entry.
(defun derivatives-by (f letters)
  (make-list-of (if (is-list f) (mapcar (lambda (part) (derivatives-by part letters)) (cdr f))
                    (mapcar (lambda (x) (derivative f (letter x) 1)) letters))))

(defun derivative (f x times)
  (cond ((is-call f 'mlist 'mequal) (cons (car f) (mapcar (lambda (part) (derivative part x times)) (cdr f))))
        ((not (symbolp x))
         (let ((letter (letter-for x))) (put-letter letter x (derivative (put-letter x letter f) letter times))))
        ((is-call f 'piecewise)
         (loop repeat times do (setq f (derivative-of-pieces f x)))
         f)
        ((parts-where (lambda (e) (and (is-function-of-list e) (involves e x))) f) (refuse "noderivative"))
        (t (prepare-derivatives f times)
           (let ((value (attempted '$diff (with-roots-of-squares (with-sizes-in-powers f)) x times))) ; that of sqrt(x^4) is 2 x, also at 0
             (if (or (null value) (has-noun value '%derivative))
                 (derivative (or (in-cases f x) (in-pieces f x) (refuse "noderivative")) x times)
                 (without-needless-i (shortest value (if (is-polynomial-fraction value x) '($ratsimp $factor) '($ratsimp)))))))))

; |sqrt(x)| is sqrt(|x|) and |a^x| is |a|^x, also where those are complex.
(defun with-sizes-in-powers (e)
  (cond ((not (has-noun e 'mabs)) e)
        ((and (is-call e 'mabs) (is-call (cadr e) 'mexpt) (is-polynomial-in (variables-in e) (caddr (cadr e)))) (raised (call-of 'mabs (cadadr e)) (caddr (cadr e))))
        (t (with-parts 'with-sizes-in-powers e))))

; Where pieces meet, neither of them knows the slope: |x| has none at 0.
(defun derivative-of-pieces (f x)
  (flet ((with-values (of) (list* (car f) (make-list-of (mapcar (lambda (piece) (make-list-of (list (funcall of (cadr piece)) (caddr piece)))) (cdadr f)))
                                  (mapcar of (cddr f)))))
    (let ((slopes (with-values (lambda (value) (derivative value x 1)))))
      (flet ((look-where-pieces-meet ()
               (dolist (at (borders-of f x))
                 (let ((slope (slope-at f x at)) (condition (call-of 'mequal x at)))
                   (unless (eq (compare-values (value-of-branch slopes x at) slope) 'yes)
                     (setq slopes (list* (car slopes)
                                         (make-list-of (cons (make-list-of (list slope condition))
                                                             (remove condition (cdadr slopes) :test 'alike1 :key 'caddr)))
                                         (cddr slopes))))))))
        (let ((*is-generic* t)) (at-points (letters-of-turns f x) 1 #'look-where-pieces-meet)))
      slopes)))
(defun value-of-branch (f x at) (or (attempt (maxima-substitute at x (branch-at f x (real-at at)))) '$und))
; f''(0), where other pieces may have no value: sin(1/x).
(defun derivative-at (f x times at &optional (slopes (derivative f x times)))
  (let ((number (real-at at)))
    (flet ((slope-there () (slope-at (if (= times 1) f (derivative f x (1- times))) x at)))
      (cond ((is-call at 'mequal 'mlist) ; f''({x = 0, x = 2})
             (if (freeof x slopes) slopes (cons (car at) (mapcar (lambda (part) (derivative-at f x times part slopes)) (cdr at)))))
            ((and number (has-known-turns f x) (some (lambda (turn) (is-zero-at turn x number)) (turns-in f))) (slope-there))
            ((attempt (maxima-substitute at x slopes)))
            ((let ((slope (and number (slope-there)))) (and (not (eq slope '$und)) slope))) ; of sqrt(x^4 + x^6) at 0
            (t (maxima-substitute at x slopes))))))
; Of x^2 before 1 and a x + b behind it there is one where a + b = 1, and then a = 2.
(defun slope-at (f x at)
  (flet ((from (side name)
           (let* ((rise (difference (branch-beside f x at side) (value-of-branch f x at))) (slope (known-slope rise x at))
                  (jump (if slope 0 (unless-refused (one-limit rise x at name)))))
             (cond (slope)
                   ((and jump (is-one-value jump 0))
                    (let ((slope (unless-refused (one-limit (divided rise (difference x at)) x at name)))) (if (member slope '(nil $inf $minf)) '$und slope)))
                   (t (for-most-letters '$und (or jump 0)))))))
    (let ((right (from 1 '$plus)) (left (from -1 '$minus)))
      (cond ((eq (compare-values right left) 'yes) right)
            ((member '$und (list right left)) '$und)
            (t (for-most-letters '$und (difference right left)))))))
; Where a function without letters is zero and has a slope, no limit needs to be looked for.
(defun known-slope (f x at)
  (let ((slope (and (null (other-letters x f)) (is-zero-at f x (real-at at)) (attempt (maxima-substitute at x (slope-of f x))))))
    (and slope (real-at slope) slope)))
; What is asked about a letter that goes to 0 is asked about 0, and holds beside it: so the integral of e^(t x - x) has a
; derivative by t at 0.
(defun with-signs-at (letter at calculation)
  (with-options nil
    (loop
      (let* ((question (catch 'asked (return (funcall calculation)))) (answers (cdr question)) (subject (cadar answers))
             (there (evaluate (subst (from-maxima at) letter subject :test 'equal))) (sign (lasting-sign there)))
        (cond ((alike1 there (evaluate subject)) (throw 'asked question))
              ((eql sign 0) (refuse "unsure"))
              (t (suppose (or (find-if (lambda (answer) (member (car answer) (case sign (1 '(|Greater| |Unequal|)) (-1 '(|Less| |Unequal|))))) answers)
                              (throw 'asked (cons '|Question| (subst (from-maxima there) subject answers :test 'equal)))))))))))
; The places where one of its turns is zero, as far as they are known exactly; and whether that is all.
(defun borders-of (f x)
  (let ((borders nil))
    (dolist (turn (remove-if (lambda (turn) (freeof x turn)) (turns-in f)) (values (sort borders '< :key 'real-at) t))
      (unless (is-polynomial-fraction turn x) (return nil))
      (loop for (factor) in (factors-with (let ((whole ($xthru turn))) (list '(mequal simp) (times ($num whole) ($denom whole)) 0)) x) ; 1/x turns at 0, too
            do (dolist (at (or (exact-roots factor x) (return-from borders-of nil)))
                 (cond ((null (number-at at)) (return-from borders-of nil))
                       ((real-at at) (pushnew at borders :test 'alike1))))))))

; Vector analysis.

(defun letters-of-space (variables) (if (is-list variables) (mapcar 'letter (cdr variables)) (list (letter variables))))
(define |Grad| (f variables) (derivatives-by f (letters-of-space variables)))
(define |Div| (f variables)
  (let ((letters (letters-of-space variables)) (f (vector-of f)))
    (unless (and (is-list f) (= (length (cdr f)) (length letters))) (refuse "shapes"))
    (sum-of-all (mapcar (lambda (part x) (derivative part x 1)) (cdr f) letters))))
(define |Curl| (f variables)
  (let ((letters (letters-of-space variables)))
    (unless (and (is-list f) (= (length (cdr f)) (length letters)) (<= 2 (length letters) 3)) (refuse "shapes"))
    (flet ((slope (i j) (derivative (nth i (cdr f)) (nth j letters) 1)))
      (if (= (length letters) 2) (difference (slope 1 0) (slope 0 1))
          (make-list-of (list (difference (slope 2 1) (slope 1 2)) (difference (slope 0 2) (slope 2 0)) (difference (slope 1 0) (slope 0 1))))))))
(define |Laplacian| (f variables)
  (simplest (sum-of-all (mapcar (lambda (x) (derivative f x 2)) (letters-of-space variables)))))
